import { atom, readonlyType } from 'nanostores';
import type { RendererPlacement, RendererSpec } from '../../shared/api/capability_records';
import { lowered, trimmed } from '../../shared/api/json_value';
import type { RendererTarget } from '../../shared/api/window_records';
import { isCorePackage } from '../../shared/package_ids';
import { isWebAddress, readPageAddress } from './page_address';

type RendererMatch = Required<NonNullable<RendererSpec['match']>>;

/** A renderer as the catalog holds it: with its plugin, and with a list wherever there can be one. */
export type CatalogRenderer = Omit<RendererSpec, 'match'> &
  Required<Pick<RendererSpec, 'pluginId' | 'placements' | 'allowedTools' | 'permissions'>> & {
    match?: RendererMatch;
  };

export function rendererPluginId({ id, pluginId }: Pick<RendererSpec, 'id' | 'pluginId'>): string {
  return trimmed(pluginId) || id.split(':')[0] || id;
}

export function normalizeRendererSpec(declared: RendererSpec): CatalogRenderer {
  const { match, ...spec } = declared;
  const id = trimmed(spec.id);
  return {
    ...spec,
    id,
    pluginId: rendererPluginId({ id, pluginId: spec.pluginId }),
    placements: spec.placements ?? [],
    allowedTools: spec.allowedTools ?? [],
    permissions: spec.permissions ?? [],
    ...(match && { match: { schemes: [], extensions: [], mimePrefixes: [], entityTypes: [], ...match } }),
  };
}

/** Empty for none, as for a Windows path, whose drive only looks like one. */
function schemeOf(uri: string): string {
  return /^[a-z]:[\\/]/i.test(uri) ? '' : (/^([a-z][a-z\d+.-]*):/i.exec(uri)?.[1]?.toLowerCase() ?? '');
}

/** With its dot; a name that begins or ends with its only dot has none. */
function extensionOf(path: string): string {
  return /[^/](\.[^./]+)$/.exec(path.replaceAll('\\', '/'))?.[1]?.toLowerCase() ?? '';
}

export const isMarkdown = ({ mime, path, uri }: RendererTarget): boolean =>
  /^text\/markdown\b/i.test(trimmed(mime)) ||
  /\.(?:md|markdown)(?:[?#].*)?$/i.test(trimmed(path) || trimmed(uri));

const isOnWeb = ({ uri = '', path = '' }: RendererTarget): boolean =>
  [uri, path].some((place) => isWebAddress(readPageAddress(place)));

type MatchRule = (match: RendererMatch, isInstalled: boolean) => boolean;

/** The ways in which a renderer can match a target, the strongest first. */
function matchRules(target: RendererTarget): MatchRule[] {
  const entityType = lowered(target.entityType);
  const scheme = schemeOf(trimmed(target.uri));
  const path = trimmed(target.path);
  const address = (path || trimmed(target.uri)).replace(/[#?].*$/s, '');
  // In a file's name these signs end nothing.
  const endings = [extensionOf(path), extensionOf(address)].filter(Boolean);
  const mime = lowered(trimmed(target.mime).split(';')[0]);
  const kinds: MatchRule[] = [
    ({ extensions }) => extensions.some((name) => endings.includes(`.${lowered(name).replace(/^\./, '')}`)),
    ({ mimePrefixes }) => mimePrefixes.some((prefix) => lowered(prefix) && mime.startsWith(lowered(prefix))),
  ];
  // The daemon's own renderers take nearly every file, also of the kinds for which the user has installed another.
  const isForInstalled = !isMarkdown(target) && !isOnWeb(target);
  return [
    ({ entityTypes }) => entityType !== '' && entityTypes.some((type) => lowered(type) === entityType),
    ({ schemes }) => scheme !== '' && schemes.some((name) => lowered(name) === scheme),
    ...kinds.flatMap((matches): MatchRule[] => [
      (match, isInstalled) => isForInstalled && isInstalled && matches(match, isInstalled),
      matches,
    ]),
  ];
}

/** The key of the tab that shows a target: the same for the same thing in the same renderer and place. */
export function rendererTabKey(target: RendererTarget, spec?: Pick<RendererSpec, 'id'> | null): string {
  const renderer = spec?.id ?? trimmed(target.rendererId);
  const scopes = [target.scopeId, target.teamId, target.projectId, target.spaceId];
  const scope = scopes.map(trimmed).find(Boolean) ?? '';
  const keyOf = (kind: string, ...parts: string[]) => [kind, renderer, scope, ...parts].join(':');

  const entityType = lowered(target.entityType);
  const entityId = trimmed(target.entityId);
  if (entityType || entityId) return keyOf('entity', entityType, entityId);
  const uri = trimmed(target.uri);
  if (uri) return keyOf('uri', uri);
  const path = trimmed(target.path);
  return path ? keyOf('path', path) : keyOf('renderer', trimmed(target.title));
}

/** The renderers that the extensions of the current space declare. */
export function createRendererCatalog() {
  const renderers = atom<readonly CatalogRenderer[]>([]);

  return {
    rendererCatalog: readonlyType(renderers),
    getRendererCatalog: () => renderers.get(),

    /** Of several renderers with one id the first counts. */
    setRendererCatalog(declared?: RendererSpec[] | null): readonly CatalogRenderer[] {
      const byId = new Map<string, CatalogRenderer>();
      for (const spec of declared ?? []) {
        const renderer = normalizeRendererSpec(spec);
        if (renderer.id !== '' && !byId.has(renderer.id)) byId.set(renderer.id, renderer);
      }
      renderers.set([...byId.values()]);
      return renderers.get();
    },

    /** The renderer that shows a target best, or null when none does. */
    resolveRenderer(target?: RendererTarget | null, placement?: RendererPlacement): CatalogRenderer | null {
      if (!target) return null;
      const allowed = renderers
        .get()
        .filter(({ placements }) => !placement || placements.includes(placement));
      const rendererId = trimmed(target.rendererId);
      if (rendererId) {
        return [...allowed, ...renderers.get()].find(({ id }) => id === rendererId) ?? null;
      }
      for (const matches of matchRules(target)) {
        const found = allowed.find(
          ({ match, pluginId }) => match && matches(match, !isCorePackage(pluginId)),
        );
        if (found) return found;
      }
      return null;
    },
  };
}

export const { rendererCatalog, getRendererCatalog, setRendererCatalog, resolveRenderer } =
  createRendererCatalog();
