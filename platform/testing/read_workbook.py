"""Prints the cells of a workbook, one a line: place, kind (n number, s text, f formula), value."""

import sys

import openpyxl

sys.stdout.reconfigure(encoding="utf-8")
with open(sys.argv[1], "rb") as file:
    for row in openpyxl.load_workbook(file).active.iter_rows():
        for cell in row:
            if cell.value is not None:
                print(cell.coordinate, cell.data_type, cell.value)
