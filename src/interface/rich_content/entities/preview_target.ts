/*
 * Translates between three shapes: an entity reference, the preview target of the side panel, and
 * the renderer target that windows and extensions take. A reference becomes a preview target
 * first, and `toRendererTarget` turns that into the renderer's form. `fromRendererTarget` goes the
 * other way, but carries less: a language other than markdown has no counterpart there.
 */
import { hasScheme } from '../../../shared/addresses';
import type { RendererTarget } from '../../../shared/api/window_records';
import { languageFromPath } from '../../resources/media_types';
import type { ProjectResourceScope } from '../project_resource_scope';
import type { EntityRef } from './entity_ref';
import { describeEntityRef } from './entity_titles';

export type PreviewContext = Pick<ProjectResourceScope, 'projectId' | 'sessionId' | 'turnId' | 'spaceId'>;

/** A file, an address or a text to show in the side panel. */
export interface PreviewTarget extends PreviewContext {
  path?: string;
  title?: string;
  text?: string;
  language?: string;
}

/** Only the members that say something. */
export function compact<Fields extends object>(fields: Fields): Partial<Fields> {
  const kept: Partial<Fields> = {};
  // The test is for truthiness, so empty strings, 0 and false are dropped along with undefined.
  for (const name in fields) if (fields[name]) kept[name] = fields[name];
  return kept;
}

export function entityRefPreviewTarget(ref: EntityRef, context: PreviewContext = {}): PreviewTarget {
  const { title, subtitle } = describeEntityRef(ref);
  const place = ref.path ?? ref.id;
  // Stored files are shown from their path. Other kinds have no file to read, so they get a small
  // markdown text made of title and subtitle.
  const isStored = ref.kind === 'file' || ref.kind === 'attachment';
  const { projectId, sessionId, turnId, spaceId } = context;
  return {
    path: ref.kind === 'attachment' ? `attachment://${place}` : place,
    title,
    ...(isStored
      ? { language: languageFromPath(place) }
      : { language: 'markdown', text: `# ${title}\n\n${subtitle}` }),
    ...compact({ projectId, sessionId, turnId, spaceId }),
  };
}

/** The same for a renderer of an extension. */
export function toRendererTarget(target: PreviewTarget): RendererTarget {
  const { path = '', title, text: content, language, projectId, sessionId, spaceId } = target;
  // Markdown is marked as such when there is text to go with it; a bare path leaves the type open.
  const mime = content && language === 'markdown' ? 'text/markdown' : undefined;
  return {
    ...(hasScheme(path) ? { uri: path } : { path }),
    ...(title !== undefined && { title }),
    ...compact({ content, mime, projectId, sessionId, spaceId }),
  };
}

/** A renderer's target, for the panel that shows files and texts by itself. */
export function fromRendererTarget(target: RendererTarget): PreviewTarget {
  // The address stands in for the path when the target has no path of its own.
  const { uri, path = uri, content: text, title, mime, projectId, sessionId, spaceId } = target;
  const language = mime === 'text/markdown' ? 'markdown' : undefined;
  return { path, text, title, language, projectId, sessionId, spaceId };
}
