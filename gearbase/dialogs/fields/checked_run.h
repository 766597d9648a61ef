#pragma once

/// The checked rows of a list in which they always follow each other without a gap.
struct CheckedRun {
    int first = -1, last = -1; ///< -1: no row; as a preset: all rows

    static CheckedRun all(int rows) { return rows > 0 ? CheckedRun{0, rows - 1} : CheckedRun{}; }

    bool isEmpty() const { return first < 0 || last < first; }
    bool contains(int row) const { return !isEmpty() && row >= first && row <= last; }
    /// What a list starts with: this run, or all its rows when the run is empty or does not fit.
    CheckedRun presetFor(int rows) const { return !isEmpty() && last < rows ? *this : all(rows); }
    /// A neighbouring row joins the run. A row inside leaves it, with the shorter part beyond it. Any other
    /// row starts a new run.
    void click(int row);

    bool operator==(const CheckedRun &) const = default;
};
