import { request } from './table_entry';

export const capabilitiesBridge = {
  getSpaceCapabilities: request<unknown, unknown>('desktop:capabilities-get-snapshot'),
};
