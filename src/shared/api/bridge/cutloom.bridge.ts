/*
 * Declares four reading calls for the data of a Cutloom project.
 */
import type { CutloomInput, CutloomManifest, CutloomMedia } from '../cutloom_records';
import type { JsonRecord } from '../json_record';
import { request } from './table_entry';

/**
 * Project and status may be null, so callers have to handle their absence; manifest and media have
 * no null in their types. The manifest is asked for by `teamId` alone, the others by a
 * `CutloomInput`.
 */
export const cutloomBridge = {
  getCutloomProject: request<CutloomInput, JsonRecord | null>('desktop:cutloom-project', 'reads'),
  getCutloomStatus: request<CutloomInput, JsonRecord | null>('desktop:cutloom-status', 'reads'),
  getCutloomManifest: request<{ teamId: string }, CutloomManifest>('desktop:cutloom-manifest', 'reads'),
  getCutloomMedia: request<CutloomInput, CutloomMedia>('desktop:cutloom-media', 'reads'),
};
