"""Runs the example program as a user would. The argument is the program."""
import html.parser
import pathlib
import shutil
import subprocess
import sys
import tempfile
import unittest
from xml.etree import ElementTree

import openpyxl

PROGRAM = sys.argv.pop(1)
MACHINE = "out/Conveyor.KIVProduct"


class TableRows(html.parser.HTMLParser):
    def __init__(self):
        super().__init__()
        self.rows, self.in_cell = [], False

    def handle_starttag(self, tag, attrs):
        if tag == "tr":
            self.rows.append([])
        self.in_cell |= tag == "td"

    def handle_endtag(self, tag):
        self.in_cell &= tag != "td"

    def handle_data(self, data):
        if self.in_cell:
            self.rows[-1].append(data)


def corners(node, named, origin=(0, 0, 0)):
    """The points of an X3D scene in which nothing is turned."""
    node = named.get(node.get("USE"), node)
    origin = [a + float(b) for a, b in zip(origin, node.get("translation", "0 0 0").split())]
    numbers = [float(n) for n in node.get("point", "").replace(",", " ").split()]
    for at in range(0, len(numbers), 3):
        yield [a + b for a, b in zip(origin, numbers[at:at + 3])]
    for child in node:
        yield from corners(child, named, origin)


class Assembly(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.folder = pathlib.Path(cls.enterClassContext(tempfile.TemporaryDirectory()))
        cls.first_run = cls.run_program()

    @classmethod
    def run_program(cls, *arguments):
        return subprocess.run([PROGRAM, *arguments], cwd=cls.folder, capture_output=True, text=True)

    def test_the_first_run_can_be_repeated(self):
        for run in (self.first_run, self.run_program()):
            self.assertEqual((run.returncode, run.stderr), (0, ""))
            self.assertIn("Total Parts: 197", run.stdout)

    def test_the_tree_has_two_levels_before_the_bill_and_all_on_request(self):
        top = self.run_program("tree", MACHINE, "--levels", "2").stdout
        self.assertTrue(self.first_run.stdout.startswith(top))
        self.assertRegex(top, r"\A- Conveyor \[I_PRDProduct .*\n  - Bay \(Bay.1\) .*\n    \+ Stand ")
        whole = self.run_program("tree", MACHINE).stdout
        self.assertEqual(whole.count("I_HasRepresentations"), 197)
        self.assertEqual(whole.count("- Bolt (Bolt."), 28)

    def test_all_forms_of_the_bill_count_the_same_bolts(self):
        self.assertRegex(self.run_program("bom", MACHINE).stdout, r"(?m)^! 28 +! Bolt +!$")
        page = TableRows()
        page.feed((self.folder / "out/bill.html").read_text())
        self.assertIn(["28", "Bolt"], page.rows)
        sheet = openpyxl.load_workbook(self.folder / "out/bill.xlsx").active
        self.assertIn((28, "Bolt"), [row[:2] for row in sheet.values])

    def test_another_program_reads_the_3d_view_at_its_size(self):
        converted = subprocess.run(["tovrmlx3d", "out/Conveyor.wrl", "--encoding", "xml"],
                                   cwd=self.folder, capture_output=True, check=True)
        self.assertNotIn(b"Warning", converted.stderr)
        scene = ElementTree.fromstring(converted.stdout)
        named = {node.get("DEF"): node for node in scene.iter() if node.get("DEF")}
        box = [(round(min(axis)), round(max(axis))) for axis in zip(*corners(scene, named))]
        self.assertEqual(box, [(0, 3615), (-160, 630), (0, 840)])

    def test_a_moved_folder_opens_and_names_what_is_missing(self):
        shutil.copytree(self.folder / "out", self.folder / "copy")
        (self.folder / "out").rename(self.folder / "away")
        self.addCleanup((self.folder / "away").rename, self.folder / "out")
        (self.folder / "copy/Motor.KIVPart").unlink()
        run = self.run_program("listing", "copy/Conveyor.KIVProduct")
        self.assertEqual(run.returncode, 0)
        self.assertRegex(run.stdout, r"2 Not found: .*Motor.KIVPart")
        self.assertIn("copy/Gearbox.KIVPart", run.stdout)
        self.assertIn("Motor.KIVPart was not found", run.stderr)
        self.assertRegex(self.run_program("tree", "copy/Conveyor.KIVProduct").stdout,
                         r"\. Motor.1 \[Motor.KIVPart\] .*I_PRDBrokenMask")

    def test_a_bad_argument_or_file_gives_one_line_and_a_failure(self):
        for arguments in (
            ["unknown"], ["bom"], ["bom", "missing.KIVProduct"], ["listing", "out/bill.txt"],
            ["tree", "missing.KIVProduct"], ["tree", MACHINE, "--levels", "many"],
            ["bom", MACHINE, "-o", "bill.pdf"], ["bom", MACHINE, "-o", "no/folder.xlsx"],
            ["export", MACHINE, "no/folder.txt"], ["export", MACHINE, "no/folder.wrl"],
        ):
            with self.subTest(arguments):
                run = self.run_program(*arguments)
                self.assertEqual((run.returncode, run.stdout), (1, ""))
                self.assertRegex(run.stderr, r"\Aassembly: .+\n\Z")
                if arguments[-1].startswith("no/folder"):
                    self.assertIn("because its folder does not exist", run.stderr)

    def test_an_output_that_is_lost_is_a_failure(self):
        with open("/dev/full", "w") as full:
            run = subprocess.run([PROGRAM, "bom", MACHINE], cwd=self.folder, stdout=full,
                                 stderr=subprocess.DEVNULL)
        self.assertEqual(run.returncode, 1)


unittest.main()
