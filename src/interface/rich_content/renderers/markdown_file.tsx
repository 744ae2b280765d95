import { useEffect, useMemo, useState } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';
import { TEXT_RENDERER_ID } from '../../../shared/core_extension';
import { formatErrorMessage } from '../../design/notify';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { type CatalogRenderer, isMarkdown } from '../../stores/renderer_catalog';
import { compact } from '../entities/preview_target';
import { withFieldsAsCode } from '../markdown/file_fields';
import { Markdown } from '../markdown/markdown';
import { ProjectResourceScopeProvider } from '../project_resource_scope';
import { readRendererResource } from './renderer_client';
import type { RendererView } from './renderer_protocol';
import { isInlinePlacement } from './renderer_requests';

/** Whether a text reads as answers do: the page that shows all other texts knows no markup. */
export const isMarkdownFile = ({ id }: CatalogRenderer, target: RendererTarget) =>
  id === TEXT_RENDERER_ID && isMarkdown(target);

type LoadedText = { target: RendererTarget } & ({ text: string } | { error: string });

function useText(target: RendererTarget): LoadedText | null {
  const { content } = target;
  const [loaded, setLoaded] = useState<LoadedText | null>(null);
  useEffect(() => {
    if (content !== undefined) return;
    let isCurrent = true;
    readRendererResource(target, { as: 'text' }).then(
      ({ text = '' }) => isCurrent && setLoaded({ target, text }),
      (error) => isCurrent && setLoaded({ target, error: formatErrorMessage(error) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [target, content]);
  if (content !== undefined) return { target, text: content };
  return loaded;
}

/** A Markdown text as answers show it, with links and pictures that lead on from its folder. */
export function MarkdownFile({ renderer, target, placement }: RendererView) {
  const loaded = useText(target);
  const { path = '', projectId, teamId, scopeId, sessionId, spaceId } = target;
  const scope = useMemo(() => {
    const baseDir = path.slice(0, Math.max(0, path.lastIndexOf('/')));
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
              <Markdown text={withFieldsAsCode(loaded.text)} />
            </ImagePreviewDialog>
          </ProjectResourceScopeProvider>
        </div>
      )}
    </div>
  );
}
