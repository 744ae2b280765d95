/** Whether small models may answer there: whoever runs them on his computer or in its network rarely has a certificate. */
export const isNearby = (baseUrl: string, protocol: string): boolean =>
  protocol === 'openai-compatible' && /^\s*http:/i.test(baseUrl);
