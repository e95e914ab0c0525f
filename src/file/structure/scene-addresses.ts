import { resolveFrom } from "../workspace-path.ts";

interface SceneNode {
  params?: Record<string, unknown>;
  children?: SceneNode[];
}

/** A scene that describes how molecules are shown, and names their files. */
export interface MolViewSpecScene {
  root?: SceneNode;
  snapshots?: { root?: SceneNode }[];
}

/** Files that a scene names relative to itself, at the addresses where the frame can load them. */
export function rewriteMolViewSpecUrls(
  scene: MolViewSpecScene,
  scenePath: string,
  rawUrl: (path: string) => string,
): MolViewSpecScene {
  const address = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(address);
    if (typeof value !== "string" || /^([a-z][a-z\d+.-]*:|\/\/)/i.test(value)) return value;
    return rawUrl(resolveFrom(scenePath, value));
  };
  const rewrite = <Node extends SceneNode | undefined>(node: Node): Node => {
    if (!node) return node;
    const params = { ...node.params };
    for (const name of ["url", "uri"]) if (name in params) params[name] = address(params[name]);
    return {
      ...node,
      ...(node.params && { params }),
      ...(node.children && { children: node.children.map(rewrite) }),
    };
  };
  return {
    ...scene,
    ...(scene.root && { root: rewrite(scene.root) }),
    ...(scene.snapshots && {
      snapshots: scene.snapshots.map((snapshot) => ({ ...snapshot, root: rewrite(snapshot.root) })),
    }),
  };
}
