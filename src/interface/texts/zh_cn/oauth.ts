/**
 * Chinese texts for signing in, before and during authorization.
 */
export const oauth = {
  uninitiatedPrompt: '登录官方账号后即可使用订阅中的模型。',
  startAuth: '开始授权',
  endpointLocked: '端点固定为 https://api.openai.com/v1，由官方 OAuth 登录锁定。',
  modelsPending: '授权后将同步可用模型',
  accountPending: '授权后将显示账号信息',
};
