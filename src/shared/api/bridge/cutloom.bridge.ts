import { request } from './table_entry';

export const cutloomBridge = {
  getCutloomProject: request<unknown, unknown>('desktop:cutloom-project'),
  getCutloomStatus: request<unknown, unknown>('desktop:cutloom-status'),
  getCutloomManifest: request<unknown, unknown>('desktop:cutloom-manifest'),
  getCutloomMedia: request<unknown, unknown>('desktop:cutloom-media'),
};
