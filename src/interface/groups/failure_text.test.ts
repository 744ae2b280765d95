import { expect, it } from 'vitest';
import { describeFailure } from './failure_text';

it.each([
  [new Error('HTTP 409 CONFLICT [req_1] [STALE_VERSION] 版本已更新'), '版本已更新'],
  [new Error('HTTP 500 [req_1] 出错了'), 'HTTP 500 [req_1] 出错了'],
  [new Error(''), '操作失败，请稍后重试'],
  ['offline', 'offline'],
])('says of %s: %s', (failure, text) => {
  expect(describeFailure(failure)).toBe(text);
});
