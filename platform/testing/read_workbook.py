"""Prints the cells of a workbook, one a line: place, kind (n number, s text, f formula), value.

How it is printed comes first, with the row that each page repeats, then the columns that were made
wider or narrower, with the number of letters they have room for.
"""

import sys

import openpyxl

sys.stdout.reconfigure(encoding="utf-8")
with open(sys.argv[1], "rb") as file:
    sheet = openpyxl.load_workbook(file).active
    page = sheet.page_setup
    print(page.orientation, page.fitToWidth or 1, "x", page.fitToHeight, "pages")
    if sheet.print_title_rows:
        print("each page repeats", sheet.print_title_rows)
    for letter, column in sorted(sheet.column_dimensions.items()):
        print(letter, "holds", int(column.width))
    for row in sheet.iter_rows():
        for cell in row:
            if cell.value is not None:
                print(cell.coordinate, cell.data_type, cell.value)
