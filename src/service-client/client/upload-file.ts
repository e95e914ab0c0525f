/*
 * Sends one file to a conversation as a multipart form and resolves with the place where it was
 * stored. uploadFile turns the request's events into one promise, while readAnswer decides from
 * status and body whether the upload succeeded.
 */
import type { MessageAttachment } from "#service-api/messages.ts";

export interface UploadOptions {
  signal?: AbortSignal;
  /** Whole percent. */
  onProgress?: (percent: number) => void;
}

export interface UploadedFile {
  /** Where the service has stored the file. */
  absPath: MessageAttachment["path"];
}

/** By XMLHttpRequest, since fetch doesn't report how far an upload is. */
export function uploadFile(
  baseUrl: string,
  conversationId: string,
  file: File,
  { signal, onProgress }: UploadOptions = {},
): Promise<UploadedFile> {
  return new Promise((resolve, reject) => {
    // A signal that has already aborted fires no further event, so the listener below would miss
    // it.
    if (signal?.aborted) {
      reject(new Error("Upload aborted"));
      return;
    }
    const request = new XMLHttpRequest();
    const abort = () => request.abort();
    signal?.addEventListener("abort", abort, { once: true });
    // Runs after success, error and abort alike, so a long-lived signal doesn't collect listeners.
    request.onloadend = () => signal?.removeEventListener("abort", abort);
    if (onProgress) {
      request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
        // Without a known length, total is 0 and the division useless. 50 of 200 bytes give 25.
        if (lengthComputable) onProgress(Math.round((loaded / total) * 100));
      };
    }
    request.onload = () => {
      // An exception thrown in an event handler wouldn't reject the promise.
      try {
        resolve(readAnswer(request.status, request.responseText));
      } catch (error) {
        reject(error);
      }
    };
    request.onerror = () => reject(new Error("Upload failed: network error"));
    request.onabort = () => reject(new Error("Upload aborted"));
    const form = new FormData();
    form.append("file", file);
    request.open("POST", `${baseUrl}/api/fs/upload?conversation=${encodeURIComponent(conversationId)}`);
    request.send(form);
  });
}

function readAnswer(status: number, text: string): UploadedFile {
  if (status === 413) throw new Error("FILE_TOO_LARGE");
  if (status < 200 || status > 299) throw new Error(`Upload failed: ${status}`);
  let body: { success?: unknown; data?: UploadedFile } | null;
  try {
    body = JSON.parse(text);
  } catch (cause) {
    throw new Error("Upload failed: invalid response", { cause });
  }
  // The text "null" is valid JSON, hence the optional access.
  if (body?.success !== true || !body.data) throw new Error("Upload failed");
  return body.data;
}
