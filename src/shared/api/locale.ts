export type AppLocale = 'zh-CN' | 'en-US';
