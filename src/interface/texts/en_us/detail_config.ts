/*
 * English labels for a form that holds a provider's credentials, endpoint, account and models,
 * keyed like the Chinese catalog.
 */
import type { detailConfig as reference } from '../zh_cn/detail_config';

export const detailConfig: typeof reference = {
  credentials: 'Credentials',
  endpoint: 'Endpoint',
  account: 'Account ID and alias',
  models: 'Models',
  saveAndActivate: 'Save and activate',
  testPing: 'Test connection',
  restoreDefault: 'Restore official default',
};
