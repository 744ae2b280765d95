/**
 * Chinese labels for the ways to reach a provider.
 */
export const provider = {
  oauthLogin: '使用官方账号登录',
  officialSubscription: '官方订阅',
  apiKeyDirect: 'API Key 直连',
  oauthSuccess: '授权成功',
};
