/** Where a service may be meant: people leave out the version that most interfaces have in their paths. */
export function addressesOf(address: string): readonly string[] {
  const baseUrl = address.trim().replace(/\/+$/, '');
  return /\/v\d+\w*$/.test(baseUrl) ? [baseUrl] : [baseUrl, `${baseUrl}/v1`];
}
