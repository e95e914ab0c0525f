/** The pages about what agents can do, in the order of their tabs. */
export const CAPABILITY_PAGES = [
  { path: "/plugins", label: "capabilityPage.tabPlugins" },
  { path: "/skills", label: "capabilityPage.tabSkills" },
  { path: "/specialists", label: "capabilityPage.tabSpecialists" },
] as const;

export type CapabilityPath = (typeof CAPABILITY_PAGES)[number]["path"];
