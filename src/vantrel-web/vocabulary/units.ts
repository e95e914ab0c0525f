/** What the platform's pages are called, which edition has which of them, and where they are. */
import type { VantrelEdition } from "#plugins/vantrel/records.ts";

/** Each is also the name of its list. */
export const UNITS = {
  notebook: "notebook",
  training: "training",
  hpc: "hpc",
  deployment: "deployment",
  files: "files",
} as const;
export type Unit = (typeof UNITS)[keyof typeof UNITS];

/** Pages of their own that no edition lists. */
export const OVERVIEW_UNIT = "overview";
export const TENSORBOARD_RESOURCE = "tensorboard";
export const NOTEBOOK_LIFECYCLE_RESOURCE = "notebookLifecycle";
export const DEPLOYMENT_SCALE_HISTORY_RESOURCE = "deploymentScaleHistory";
export const TRAINING_INSTANCE_RESOURCE = "trainingInstance";
export const HPC_INSTANCE_RESOURCE = "hpcInstance";
export const DEPLOYMENT_INSTANCE_RESOURCE = "deploymentInstance";
export const WORKSPACE_RESOURCE = "workspace";
export const NODE_DIMENSION_RESOURCE = "nodeDimension";
export const RESOURCE_PRICE_RESOURCE = "resourcePrice";
export const USER_RESOURCE = "user";
export const AUDIT_RESOURCE = "audit";
export const CLUSTER_RESOURCE = "cluster";
export const REGION_RESOURCE = "region";
export const PROJECT_RESOURCE = "project";
export const IMAGE_RESOURCE = "image";
export const DATASET_RESOURCE = "dataset";
export const MODEL_HUB_RESOURCE = "modelHub";
export const MODEL_PLAZA_RESOURCE = "modelPlaza";
export const MODEL_VERSION_RESOURCE = "modelVersion";
export const MODEL_CREATOR_RESOURCE = "modelCreator";

/** Until it is known. */
export const DEFAULT_EDITION: VantrelEdition = "private";
/** In the order of their lists. */
export const EDITION_UNITS: Readonly<Record<VantrelEdition, readonly Unit[]>> = {
  private: ["notebook", "training", "hpc", "deployment", "files"],
  cloud: ["training", "notebook", "hpc", "deployment", "files"],
};

/** What only one edition can do. */
const FEATURES = [
  "deploymentModelSelection",
  "workspaceNotices",
  "jobDiagnosticSwitches",
  "nodeLogs",
  "tensorboardLifecycle",
  "servingApiMetric",
  "servingScaleCancel",
  "nodeDimensionAttributes",
  "servingPrivateBaseInfo",
  "hpcPrivateBaseInfo",
  "trainingPrivateBaseInfo",
  "notebookPrivateBaseInfo",
] as const;
export type Feature = (typeof FEATURES)[number];
const FEATURES_BY_EDITION: Readonly<Record<VantrelEdition, readonly Feature[]>> = {
  private: FEATURES,
  cloud: [],
};

/** None for an edition that the pages don't know. */
export function unitsForEdition(edition: string): readonly Unit[] {
  return EDITION_UNITS[edition as VantrelEdition] ?? [];
}

export function isFeatureEnabled(edition: VantrelEdition, feature: Feature): boolean {
  return FEATURES_BY_EDITION[edition].includes(feature);
}

export const VANTREL_APP_ROUTE = "/apps/vantrel";

export function unitRoute(unit: Unit | typeof OVERVIEW_UNIT | typeof TENSORBOARD_RESOURCE): string {
  return `${VANTREL_APP_ROUTE}/${unit}`;
}

/** In the page's storage. */
export const WORKSPACE_STORAGE_KEY = "orvek-vantrel-workspace";
export const REGION_STORAGE_KEY = "orvek-vantrel-region";
/** In the page's address. */
export const FOLDER_PATH_PARAM = "folderPath";
export const FILE_STORAGE_PARAM = "fileStorage";

/** Of a notebook, as a text to keep. */
export function eventLogDownloadFor(edition: VantrelEdition = DEFAULT_EDITION) {
  const version = edition === "cloud" ? "v1" : "v2";
  return {
    path: (notebookId: string) => `/api/${version}/notebook/events/${encodeURIComponent(notebookId)}`,
    fileName: (notebookId: string) => `notebook-events-${notebookId}.log`,
  };
}
