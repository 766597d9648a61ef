#pragma once

#include "common/graphs/canvas/canvas.h"
#include "common/pdf_report/document/pdf_fonts.h"

#include <optional>
#include <set>

/// Draws on a page of a PDF document. Shapes that are empty or not finite are left out; an error of the
/// library, and drawing without a page, throw CPDFException.
class PdfCanvas : public Canvas
{
public:
    /// What is set in the default face comes in `defaultFace`.
    explicit PdfCanvas(QString defaultFace = CTextBox().GetFont());

    /// Made at its first use.
    PdfFile &file() { return document().file; }
    /// Frees the file with its pages, fonts and pictures.
    void discardFile();
    /// Ends what is still saved or clipped on the page before.
    void setPage(PdfObject page, double height);
    bool hasDrawnOn(PdfObject page) const;

    Medium medium() const override { return Medium::Paper; }
    void save() override;
    void restore() override;
    void clip(const CDoubleRect &area, double radius = 0) override;
    void setPen(const CColor &color, double width = 0, double dashOn = 0, double dashOff = 0) override;
    void setNoPen() override;
    void setFill(const CColor &color, Fill fill = Fill::Solid) override;
    void setBlend(Blend blend) override;

    void lines(const std::vector<QLineF> &lines) override;
    void polyline(const std::vector<QPointF> &points) override;
    void polygon(const std::vector<QPointF> &points) override;
    void rectangle(const CDoubleRect &area, double radius = 0) override;
    void ellipse(const CDoubleRect &area) override;
    void gradient(const CDoubleRect &area, const CColor &top, const CColor &bottom) override;

    double text(const QString &text, const CDoubleRect &area, const CTextBox &box,
                Fit fit = Fit::OneLine) override;
    QSizeF textSize(const QString &text, const CTextBox &box, double wrapWidth = 0) override;
    void symbol(const QString &icon, const CDoubleRect &area) override;
    void image(const QImage &image, const CDoubleRect &area) override;

private:
    struct Pen {
        CColor color = BASIC_COLOR::Black;
        double width = 0, dashOn = 0, dashOff = 0;
    };
    /// The library keeps these for each page and cannot change them inside a path: they are set for each
    /// shape.
    struct Ink {
        std::optional<Pen> pen = Pen{};
        CColor fillColor;
        Fill fill = Fill::None;
        Blend blend = Blend::Normal;
    };
    struct Saved {
        Ink ink;
        int clips;
    };
    struct Document {
        PdfFile file;
        PdfFonts fonts{file};
        std::map<QString, PdfObject> symbols;
        PdfObject multiply = nullptr;
        std::set<PdfObject> drawnPages;
    };

    Document &document();
    PdfObject page() const;
    template <typename Drawing>
    void draw(const char *operation, Drawing drawing);
    void usePen(const Pen &pen);
    void useFill(const CColor &color);
    void trace(const QPainterPath &path);
    void stroke(const QPainterPath &path, const Pen &pen);
    void fill(const QPainterPath &path, const CColor &color);
    void paint(const QPainterPath &shape);
    void clipTo(const QPainterPath &shape);
    void endClips(int remaining);
    PdfFace &face(const CTextBox &box);
    void show(const PdfFace::Run &run, double size, const QTransform &start, const CColor &color);
    PdfObject embed(const QImage &image, const QSize &pixels);
    void place(PdfObject picture, const CDoubleRect &area);

    const QString m_defaultFace;
    std::optional<Document> m_document;
    PdfObject m_page = nullptr;
    double m_height = 0;
    Ink m_ink;
    int m_clips = 0; // each is a saved state of the page
    std::vector<Saved> m_saved;
};
