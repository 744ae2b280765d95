/**
 * Chinese labels for setting up an account, its endpoint and models.
 */
export const detailConfig = {
  credentials: '访问凭证与认证',
  endpoint: '服务端点',
  account: '账号标识与别名',
  models: '模型配置',
  saveAndActivate: '保存配置并激活',
  testPing: '测试连通性',
  restoreDefault: '恢复官方默认',
};
