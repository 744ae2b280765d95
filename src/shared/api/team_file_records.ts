/** Of each file that is put into a shared folder. */
export const MAX_TEAM_UPLOAD_FILE_BYTES = 50 * 1024 * 1024;

/** A file or folder of a project group's shared folder. */
export interface TeamWorkspaceEntry {
  /** Inside the shared folder, joined by `/`. */
  path: string;
  parentPath?: string;
  name?: string;
  kind?: 'dir' | 'file';
  sizeBytes?: number;
  modifiedAtUnixMs?: number;
  mimeType?: string;
}

export interface TeamFileListInput {
  teamId: string;
  /** Left out for the shared folder itself. */
  subpath?: string;
  /** Only what has this in its path. Other daemons may not know it, and list everything. */
  query?: string;
}

export interface TeamFileList {
  teamId: string;
  rootPath: string;
  /** There is more than the list holds. */
  truncated: boolean;
  entries: TeamWorkspaceEntry[];
}

export interface TeamFilePath {
  teamId: string;
  path: string;
}

export interface TeamFileAnswer {
  entry?: TeamWorkspaceEntry;
}

export interface TeamUploadInput {
  teamId: string;
  /** Empty for the shared folder itself. */
  dirPath: string;
  overwrite?: boolean;
  files: { name: string; mimeType?: string; bytes: Uint8Array<ArrayBuffer> }[];
}

export interface TeamUploadAnswer {
  ok: boolean;
  entries: TeamWorkspaceEntry[];
}
