/*
 * Shows Markdown files as part of the app's own page, where other texts get a sandboxed frame. The
 * host asks isMarkdownFile first and then mounts MarkdownFile, whose hook supplies either text or
 * an error. The text comes from the target itself or from a read through the renderer client, and
 * an update of the renderer starts another read. Links and pictures inside find their folder and
 * ids through the scope provider around the text.
 */
import { useEffect, useMemo, useState } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';
import { TEXT_RENDERER_ID } from '../../../shared/core_extension';
import { formatErrorMessage } from '../../design/notify';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { type CatalogRenderer, isMarkdown } from '../../stores/renderer_catalog';
import { compact } from '../entities/preview_target';
import { KeptText } from '../kept_text';
import { withFieldsAsCode } from '../markdown/file_fields';
import { Markdown } from '../markdown/markdown';
import { ProjectResourceScopeProvider } from '../project_resource_scope';
import { readRendererResource } from './renderer_client';
import type { RendererView } from './renderer_protocol';
import { isInlinePlacement } from './renderer_requests';
import { onRendererUpdated } from './renderer_updates';

/** Whether a text reads as answers do: the page that shows all other texts knows no markup. */
export const isMarkdownFile = ({ id }: CatalogRenderer, target: RendererTarget) =>
  id === TEXT_RENDERER_ID && isMarkdown(target);

/**
 * The target is kept with the result, so that a result read for an earlier target can be told from
 * one for the present target.
 */
type LoadedText = { target: RendererTarget } & ({ text: string } | { error: string });

/** The target's own text was that of its file when the user opened it. */
function useText(target: RendererTarget, rendererId: string): LoadedText | null {
  const { content } = target;
  const [loaded, setLoaded] = useState<LoadedText | null>(null);
  useEffect(() => {
    // Numbers the reads so that the latest one wins: if read 1 answers after read 2 has started, 1
    // is not 2 and its answer is dropped.
    let startedReads = 0;
    // Text that came with the target counts as text on show, so a failed read later does not
    // replace it with an error.
    let hasText = content !== undefined;
    const read = () => {
      startedReads += 1;
      const ownRead = startedReads;
      // What was read stays until there is something newer.
      const take = (next: LoadedText) => {
        // An error is taken only while there is no text. After an error the flag is false, so a
        // later error may replace it.
        if (ownRead !== startedReads || (hasText && 'error' in next)) return;
        hasText = 'text' in next;
        setLoaded(next);
      };
      readRendererResource(target, { as: 'text' }).then(
        ({ text = '' }) => take({ target, text }),
        (error) => take({ target, error: formatErrorMessage(error) }),
      );
    };
    // Given text spares the first read; the file is then read only once an update is announced.
    if (content === undefined) read();
    const stopFollowing = onRendererUpdated(rendererId, read);
    return () => {
      // Raising the count makes a read still under way stale, so its answer can't set state for a
      // target that has been left.
      startedReads += 1;
      stopFollowing();
    };
  }, [target, content, rendererId]);
  // Given text shows at once for a new target, until a read for that same object has answered and
  // is newer. Targets are compared by identity: an equal but new object starts over. Without given
  // text, the earlier result stays on show until the new read answers.
  if (content !== undefined && loaded?.target !== target) return { target, text: content };
  return loaded;
}

/** A Markdown text as answers show it, with links and pictures that lead on from its folder. */
export function MarkdownFile({ renderer, target, placement }: RendererView) {
  const loaded = useText(target, renderer.id);
  const { path = '', projectId, teamId, scopeId, sessionId, spaceId } = target;
  // The memo keeps the same scope object while its parts are equal, so that a mere render doesn't
  // update all readers of the context.
  const scope = useMemo(() => {
    // "docs/a.md" gives "docs". For "a.md" lastIndexOf is -1, and without the clamp to 0 the slice
    // would give "a.m" instead of an empty folder.
    const baseDir = path.slice(0, Math.max(0, path.lastIndexOf('/')));
    // The first id that isn't empty stands as the project.
    return compact({ projectId: projectId || teamId || scopeId, sessionId, spaceId, baseDir });
  }, [path, projectId, teamId, scopeId, sessionId, spaceId]);
  return (
    <div
      className="plugin-renderer"
      data-testid="plugin-renderer-host"
      data-surface="markdown"
      data-renderer-id={renderer.id}
      data-placement={placement}
      data-inline={isInlinePlacement(placement) || undefined}
    >
      {loaded && 'error' in loaded && (
        <p className="plugin-renderer-note" role="alert" data-testid="plugin-renderer-error">
          {loaded.error}
        </p>
      )}
      {loaded && 'text' in loaded && (
        <div className="plugin-window-preview">
          <ProjectResourceScopeProvider value={scope}>
            <ImagePreviewDialog>
              <KeptText text={loaded.text}>
                <Markdown text={withFieldsAsCode(loaded.text)} />
              </KeptText>
            </ImagePreviewDialog>
          </ProjectResourceScopeProvider>
        </div>
      )}
    </div>
  );
}
