import type { DesktopBridge } from '../data/page';

type RecordBridgeCall = (method: string, values: readonly unknown[], call: () => unknown) => unknown;

const MARK = '__isUiPerfProxy';

export const isUiPerfProxy = (bridge: DesktopBridge): boolean => Reflect.get(bridge, MARK) === true;

/** The bridge as it is, but for the record that its calls leave. */
export function createUiPerfBridgeProxy(bridge: DesktopBridge, record: RecordBridgeCall): DesktopBridge {
  const members = new Map<PropertyKey, unknown>();
  // The bridge itself cannot be the target: it is frozen, and a proxy must show a frozen member as it is.
  const proxy: DesktopBridge = new Proxy<DesktopBridge>(
    {},
    {
      get(_target, name) {
        if (name === MARK) return true;
        if (members.has(name)) return members.get(name);
        const member: unknown = Reflect.get(bridge, name);
        if (typeof member !== 'function') return member;
        const recorded = function (this: unknown, ...values: unknown[]) {
          return record(String(name), values, () =>
            Reflect.apply(member, this === proxy ? bridge : this, values),
          );
        };
        members.set(name, recorded);
        return recorded;
      },
      has: (_target, name) => Reflect.has(bridge, name),
      ownKeys: () => Reflect.ownKeys(bridge),
      getOwnPropertyDescriptor(_target, name) {
        const description = Reflect.getOwnPropertyDescriptor(bridge, name);
        return description && { ...description, configurable: true };
      },
    },
  );
  return proxy;
}
