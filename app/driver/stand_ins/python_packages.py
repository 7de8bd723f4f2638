#!/usr/bin/python3
"""Stand-ins for the packages of the Python tools.

    python_packages.py wheels FOLDER    for real installs without a network: PIP_NO_INDEX=1, PIP_FIND_LINKS=FOLDER
    python_packages.py ready DATA       both tools as an install leaves them, in the application's data folder
"""

import pathlib
import re
import shutil
import subprocess
import sys
import zipfile

here = pathlib.Path(__file__).resolve().parent
modules = here / "python"
packages = {
    "torch": ["torch.py"],
    "numpy": ["numpy.py"],
    "pillow": ["PIL/__init__.py", "PIL/Image.py"],
    "sentence_transformers": ["sentence_transformers.py", "model_hub.py"],
    "open_clip_torch": ["open_clip.py", "model_hub.py"],
}


def versions():
    """Those that the program asks for."""
    text = (here.parents[1] / "video_tools/python/python_versions.txt").read_text()
    return {name.replace("-", "_"): version for name, version in re.findall(r"^([\w-]+)==([\d.]+)", text, re.M)}


def write_wheels(folder):
    folder.mkdir(parents=True, exist_ok=True)
    for name, files in packages.items():
        version = versions()[name]
        info = f"{name}-{version}.dist-info"
        with zipfile.ZipFile(folder / f"{name}-{version}-py3-none-any.whl", "w") as wheel:
            for file in files:
                wheel.write(modules / file, file)
            wheel.writestr(f"{info}/METADATA", f"Metadata-Version: 2.1\nName: {name}\nVersion: {version}\n")
            wheel.writestr(f"{info}/WHEEL", "Wheel-Version: 1.0\nRoot-Is-Purelib: true\nTag: py3-none-any\n")
            wheel.writestr(f"{info}/RECORD", "".join(f"{file},,\n" for file in files))


def make_ready(data):
    tools = data / "tools/embed"
    subprocess.run([sys.executable, "-m", "venv", "--without-pip", tools / ".venv"], check=True)
    site = next((tools / ".venv/lib").glob("python*/site-packages"))
    shutil.copytree(modules, site, dirs_exist_ok=True, ignore=shutil.ignore_patterns("__pycache__"))
    for model in ("BAAI--bge-m3", "hf-hub:Marqo--marqo-fashionSigLIP"):
        (site / f"{model}.model").touch()
    for marker in ("ready", "text_ready"):
        (tools / marker).touch()


{"wheels": write_wheels, "ready": make_ready}[sys.argv[1]](pathlib.Path(sys.argv[2]))
