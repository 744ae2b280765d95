/** In the order in which charts show them. */
export const PROCESS_KIND_ORDER = [
  'main',
  'renderer',
  'gpu',
  'network',
  'audio',
  'storage',
  'utility',
  'sandbox',
  'unknown',
] as const;
export type ProcessKind = (typeof PROCESS_KIND_ORDER)[number];

const kindsByType: Readonly<Record<string, ProcessKind>> = {
  Browser: 'main',
  Tab: 'renderer',
  GPU: 'gpu',
  Zygote: 'sandbox',
  'Sandbox helper': 'sandbox',
};
const services = ['network', 'audio', 'storage'] as const;

/** The kind of a process, by the names that the desktop gives it. */
export function processKindOf(type: string, serviceName: string | null): ProcessKind {
  const name = type.trim();
  if (name !== 'Utility') return (Object.hasOwn(kindsByType, name) && kindsByType[name]) || 'unknown';
  const service = serviceName?.toLowerCase() ?? '';
  return services.find((candidate) => service.includes(candidate)) ?? 'utility';
}
