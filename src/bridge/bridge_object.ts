/*
 * Turns the two entry tables into the frozen object through which a page talks to the host. Each
 * entry becomes a function that invokes, sends or subscribes on its channel of the given
 * transport. A few members are then written by hand on top, for the platform's name, the jump to
 * the browser route and the path of a file.
 */
import {
  bridgeTable,
  browserRelayTable,
  type DesktopPlatform,
  type ReraviziVesktop,
} from '../shared/api/bridge/bridge_table';
import type { MembersOf, RequestEntry, TableEntry } from '../shared/api/bridge/table_entry';
import type { PageTransport } from '../shared/api/page_transport';

/** The part of the page's location that opening a tab may change. */
interface PageLocation {
  hash: string;
}

function bridgePlatform(operatingSystem: string): DesktopPlatform {
  if (operatingSystem === 'darwin') return 'macos';
  return operatingSystem === 'win32' ? 'windows' : 'linux';
}

type Member = (...values: unknown[]) => unknown;

function createMember(transport: PageTransport, entry: TableEntry): Member {
  if (entry.kind === 'request') {
    const { channel, pack } = entry as RequestEntry<unknown[], unknown, unknown>;
    // Without a `pack` only the first argument travels: a call with ('a', 'b') sends 'a'. An entry
    // that needs several arguments has to pack them into one value.
    return (...values) => transport.invoke(channel, pack ? pack(...values) : values[0]);
  }
  if (entry.kind === 'message') return () => transport.send(entry.channel, undefined);
  return (callback) => transport.subscribe(entry.channel, callback as (value: unknown) => void);
}

/** The members of a table. The table's types describe exactly what `createMember` makes of each entry. */
function createMembers<Table extends Record<string, unknown>>(
  transport: PageTransport,
  table: Table,
): MembersOf<Table> {
  return Object.fromEntries(
    Object.entries(table).map(([name, entry]) => [name, createMember(transport, entry as TableEntry)]),
  ) as MembersOf<Table>;
}

function hasOpenedTab(answer: unknown): boolean {
  return typeof answer === 'object' && answer !== null && 'tabId' in answer && Boolean(answer.tabId);
}

function staysOnRoute(input: unknown): boolean {
  return (
    typeof input === 'object' &&
    input !== null &&
    'stayOnCurrentRoute' in input &&
    input.stayOnCurrentRoute === true
  );
}

/** Builds the only way from a page to the host. It keeps no state and checks nothing: the host does. */
export function createBridgeObject(transport: PageTransport, location: PageLocation): ReraviziVesktop {
  const members = createMembers(transport, bridgeTable);
  // The order counts: the generated members are spread first, so that those written below replace
  // the ones of the same name. Freezing is shallow, which is why `browserRelay` is frozen by
  // itself.
  return Object.freeze({
    ...members,
    isDesktop: true,
    platform: bridgePlatform(transport.operatingSystem),
    browserRelay: Object.freeze(createMembers(transport, browserRelayTable)),
    async openInAppBrowserTab(input) {
      const answer = await members.openInAppBrowserTab(input);
      // The route changes only once the host has answered with a truthy `tabId`; an answer like {
      // tabId: '' } leaves the page where it is.
      if (!staysOnRoute(input) && hasOpenedTab(answer) && location.hash !== '#browser')
        location.hash = '#browser';
      return answer;
    },
    getPathForFile(file) {
      try {
        return transport.getPathForFile(file);
      } catch {
        return 'path' in file && typeof file.path === 'string' ? file.path : '';
      }
    },
  } satisfies ReraviziVesktop);
}
