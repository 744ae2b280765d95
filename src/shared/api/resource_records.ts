/** Names a file of a project, as a message links to it. */
export interface ProjectResourceRequest {
  projectId: string;
  /** `@hub/…` or `@<linked directory>/…`, an absolute path, or one relative to the project. */
  path: string;
  sessionId?: string | null;
  turnId?: string | null;
  spaceId?: string | null;
}

export type ProjectResourceReadResult =
  | { ok: true; mime: string; etag: string; bytes: Uint8Array<ArrayBuffer> }
  | { ok: false; errorCode: string; message: string };

export interface ProjectResourceSibling {
  name: string;
  /** The path by which to ask for it. */
  path: string;
  sizeBytes: number;
}

/** An absolute path, a `file://` address, or a path under an absolute folder. */
export type RevealTarget = string | { rootPath: string; relativePath: string };

export interface ProjectEventsInput {
  projectId?: string | null;
  limit?: number;
}

/** How many of a project's events the daemon keeps and a request can ask for. */
export const GW_RECENT_EVENTS_CAPACITY = 5;
