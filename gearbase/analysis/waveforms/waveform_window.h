#pragma once

/// Which samples the larger view shows, and where its cursor stands. After every move the window lies within
/// the samples and the cursor within the window; without samples all is 0.
class WaveformWindow
{
public:
    /// A count of 0 or of more than there are means all. The cursor is brought into the window.
    WaveformWindow(int total, int start, int count, int cursor);

    int start() const { return m_start; }
    int count() const { return m_count; }
    int cursor() const { return m_cursor; }
    int lastStart() const { return m_total - m_count; }

    /// So many samples around the cursor; 0: all.
    void zoom(int count);
    /// Takes the cursor there, too.
    void centreOn(int sample);
    /// The window follows no further than it must.
    void moveCursorTo(int sample);
    /// The cursor keeps its place in the window.
    void scrollTo(int start);
    /// Window and cursor by so many windows; neighbours share a sample, as a scale has one more than its
    /// length.
    void turnPages(int pages);

    bool operator==(const WaveformWindow &) const = default;

private:
    void setCount(int count);
    void setStart(int start);
    int existing(int sample) const;

    int m_total, m_start = 0, m_count = 0, m_cursor = 0;
};
