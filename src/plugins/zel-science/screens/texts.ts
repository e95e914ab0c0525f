/*
 * Holds the name and description of the science plugin in English and Chinese, under a namespace
 * of its own.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Both languages carry the same keys and the same facts. The number of skills (283), the number of
 * connectors (28) and the download size (20 MB) are written into each text by hand, so a change to
 * one must be made in the other too.
 */
export const texts = defineLocaleBundle({
  ns: "plugin-zel-science",
  en: {
    name: "ZEL Science",
    desc: "Brings 283 research skills: protein structure prediction and design (AlphaFold, ESMFold, ProteinMPNN), docking and molecular dynamics (AutoDock Vina, GROMACS, OpenMM), medicinal chemistry and virtual screening (RDKit, DeepChem), single-cell and omics analysis (Scanpy, DESeq2), 28 public database connectors (UniProt, PubChem, ChEMBL), experiment design and laboratory automation (Opentrons, PyLabRobot), statistics (statsmodels, PyMC), quantum computing (Qiskit, PennyLane) and scientific writing (LaTeX, citation management). The content is hosted remotely and updated independently of the application's version. Off by default; enabling it for the first time downloads about 20 MB.",
  },
  cn: {
    name: "ZEL Science",
    desc: "提供 283 项科研技能：蛋白质结构预测与设计（AlphaFold、ESMFold、ProteinMPNN）、分子对接与分子动力学（AutoDock Vina、GROMACS、OpenMM）、药物化学与虚拟筛选（RDKit、DeepChem）、单细胞与组学分析（Scanpy、DESeq2）、28 个公共数据库连接器（UniProt、PubChem、ChEMBL）、实验设计与实验室自动化（Opentrons、PyLabRobot）、统计（statsmodels、PyMC）、量子计算（Qiskit、PennyLane）以及科学写作（LaTeX、文献管理）。内容托管在远端，更新不依赖应用版本。默认关闭，首次启用需下载约 20 MB。",
  },
});
