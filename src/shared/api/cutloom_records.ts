import type { JsonRecord } from './json_record';

export const CUTLOOM_PROJECT_FILE = 'cutloom.project.json';
export const CUTLOOM_STATUS_FILE = 'cutloom.status.json';
/** The largest clip that a window gets. */
export const CUTLOOM_MEDIA_MAX_BYTES = 64 * 1024 * 1024;

export interface CutloomInput {
  teamId: string;
  /** Inside the project group's folder. */
  path?: string;
}

export interface CutloomManifest {
  project: JsonRecord | null;
  status: JsonRecord | null;
}

export type CutloomMedia =
  | { ok: true; mime: string; byteLength: number; dataBase64: string }
  | { ok: false; errorCode: string; message: string };
