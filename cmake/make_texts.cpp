// Turns the table of texts into the ids and the English texts that the program is built with.
// make_texts <en.tsv> <text_ids.h> <text_table.inc>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <string>

namespace
{

struct Row {
    std::string name, text;
};

/// In the table "\n", "\r" and "\t" stand for the control characters, as they do in C++.
std::string asLiteral(const std::string &text)
{
    std::string out = "\"";
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isEscape = text[i] == '\\' && i + 1 < text.size() &&
                              std::string("nrt").find(text[i + 1]) != std::string::npos;
        if (text[i] == '"' || (text[i] == '\\' && !isEscape))
            out += '\\';
        out += text[i];
    }
    return out + '"';
}

/// New ids change nothing in code that is compiled already. So the header keeps its date, and nothing is
/// rebuilt, unless one of its lines has gone or changed.
bool writeIds(const std::string &path, const std::string &contents)
{
    std::ifstream old(path);
    bool onlyAdds = old.is_open();
    for (std::string line; onlyAdds && std::getline(old, line);)
        onlyAdds = contents.find(line + '\n') != std::string::npos;
    const auto date = onlyAdds ? std::filesystem::last_write_time(path) : std::filesystem::file_time_type{};
    if (!(std::ofstream(path) << contents).flush())
        return false;
    if (onlyAdds)
        std::filesystem::last_write_time(path, date);
    return true;
}

} // namespace

int main(int argc, char **argv)
{
    if (argc != 4)
        return 2;
    std::map<int, Row> rows;
    std::set<std::string> names;
    std::ifstream table(argv[1]);
    std::string line;
    for (int number = 1; std::getline(table, line); ++number) {
        if (line.empty() || line[0] == '#' || line.rfind("id\t", 0) == 0)
            continue;
        const auto first = line.find('\t');
        const auto second = line.find('\t', first + 1);
        const int id = std::atoi(line.c_str());
        const std::string name =
            second == std::string::npos ? "" : line.substr(first + 1, second - first - 1);
        if (id <= 0 || id > 65535 || name.empty() || !names.insert(name).second ||
            !rows.emplace(id, Row{name, line.substr(second + 1)}).second) {
            std::cerr << argv[1] << ':' << number << ": a row is a free number, a free name and a text, "
                      << "separated by tabs\n";
            return 1;
        }
    }
    std::ostringstream ids;
    std::ofstream texts(argv[3]);
    ids << "#pragma once\n\n#include <cstdint>\n\n/// The program's texts, by the numbers of their table.\n"
        << "enum class Txt : std::uint16_t {\n";
    for (const auto &[id, row] : rows) {
        ids << "    " << row.name << " = " << id << ",\n";
        texts << "{" << id << ", " << asLiteral(row.text) << "},\n";
    }
    ids << "};\n";
    return writeIds(argv[2], ids.str()) && texts.flush() ? 0 : 1;
}
