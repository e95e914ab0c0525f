import type { DesktopFs } from "#bridge/desktop.ts";
import { type FileSystemProvider, FileTooLargeError } from "#service-client/file-system.ts";

/** More text than this would take the page's whole memory. */
const MAX_TEXT_BYTES = 50 * 2 ** 20;

/** A large text is decoded piece by piece, and between two slices of that work the page answers. */
const PIECE_BYTES = 2 ** 18;
const SLICE_MS = 8;

/** The files of one project's folder, by way of the desktop, which lets nothing out of that folder. */
export function createWorkspaceFileSystem(
  fs: DesktopFs,
  { id, path: folder }: { id: string; path: string },
): FileSystemProvider {
  const rawUrl = (path: string) =>
    `${fs.rawBase}?root=${encodeURIComponent(folder)}&path=${encodeURIComponent(path)}`;
  return {
    workspaceId: id,
    list: (path) => fs.list(folder, path),
    search: (query) => fs.search(folder, query),
    readText: (path) => readText(rawUrl(path)),
    rawUrl,
    download: (path, name) => fs.saveAs(folder, path, name),
    write: (path, text) => fs.write(folder, path, text),
    mkdir: (path) => fs.mkdir(folder, path),
    rename: (from, to) => fs.rename(folder, from, to),
    remove: (path) => fs.remove(folder, path),
  };
}

/** Over the bridge a large text would take ten times as long. */
async function readText(url: string): Promise<string> {
  const answer = await fetch(url);
  if (!answer.ok) throw new Error(await answer.text());
  const size = Number(answer.headers.get("content-length"));
  if (size > MAX_TEXT_BYTES) {
    await answer.body?.cancel();
    throw new FileTooLargeError(size, MAX_TEXT_BYTES);
  }
  const bytes = await answer.bytes();
  const decoder = new TextDecoder();
  const pieces: string[] = [];
  let sliceEnd = performance.now() + SLICE_MS;
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    pieces.push(decoder.decode(bytes.subarray(at, at + PIECE_BYTES), { stream: true }));
    if (performance.now() < sliceEnd) continue;
    await new Promise((goOn) => setTimeout(goOn));
    sliceEnd = performance.now() + SLICE_MS;
  }
  return pieces.join("") + decoder.decode();
}
