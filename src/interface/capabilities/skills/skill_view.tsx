/*
 * Draws one skill's file under a heading with its title and reference. What stands below follows
 * from the reader's state: a loading line, a failure with a button to read again, or the file
 * itself. The file has two views, a preview made of its parsed facts and rendered text, and the
 * source as it was read. This component reads nothing itself and hands a wish to reload back to
 * its owner.
 */
import { useMemo, useState } from 'react';
import { Button } from '../../design/button';
import { LoadingLine } from '../../design/loading_line';
import { Markdown } from '../../rich_content/markdown/markdown';
import { useCapabilityTexts } from '../capability_texts';
import { splitSkillDocument } from './skill_document';
import type { SkillReaderState } from './skill_reader';

/**
 * The reader's state arrives as plain props, so the view can be drawn without a store.
 */
interface SkillViewProps extends SkillReaderState {
  /**
   * An empty title is replaced by a general heading.
   */
  title: string;
  resourceId: string;
  onReload(): void;
}

/**
 * Each id is also a key of the texts and the end of a test id, so a new view needs a text of the
 * same name.
 */
const VIEWS = ['preview', 'source'] as const;

/** The file that teaches agents a skill. */
export function SkillView({ title, resourceId, isLoading, error, content, onReload }: SkillViewProps) {
  const texts = useCapabilityTexts();
  // The choice belongs to this component and not to the skill: it stays while the props change to
  // another file.
  const [view, setView] = useState<(typeof VIEWS)[number]>('preview');
  // Switching views doesn't parse the file again. "---\nname: a\n---\nText" gives the fact name
  // with the value a and the body "Text", whereas the source view takes the whole content.
  const { facts, body } = useMemo(() => splitSkillDocument(content), [content]);
  // An empty file counts as shown too: the two buttons are there, with no text below.
  const isShown = !isLoading && error === null;
  return (
    <section aria-busy={isLoading} className="flex min-w-none flex-col gap-panel">
      <header className="flex flex-wrap items-start justify-between gap-item-gap">
        <div className="flex min-w-none flex-col gap-micro">
          <h3 className="break-words font-mono font-semibold text-base">{title || texts.skillFile}</h3>
          <p className="select-text break-all font-mono text-2xs text-muted-foreground">{resourceId}</p>
        </div>
        {isShown && (
          // biome-ignore lint/a11y/useSemanticElements: two buttons are no form.
          <div
            role="group"
            aria-label={texts.skillViews}
            className="flex gap-micro rounded-lg border border-border-subtle bg-muted/subtle p-micro"
          >
            {VIEWS.map((id) => (
              <button
                key={id}
                type="button"
                data-testid={`skill-view-${id}`}
                aria-pressed={id === view}
                onClick={() => setView(id)}
                className="h-control-xs rounded-md px-card-compact text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-raised aria-pressed:font-medium aria-pressed:text-foreground aria-pressed:shadow-sm"
              >
                {texts[id]}
              </button>
            ))}
          </div>
        )}
      </header>
      {isLoading && <LoadingLine>{texts.readingSkill}</LoadingLine>}
      {error && (
        <div className="flex flex-col items-start gap-item-gap">
          <p role="alert" className="select-text break-words text-destructive-text text-sm">
            {error}
          </p>
          <Button variant="outline" size="sm" onClick={onReload}>
            {texts.readSkillAgain}
          </Button>
        </div>
      )}
      {isShown && view === 'preview' && (
        <>
          {facts.length > 0 && (
            <dl
              data-testid="skill-frontmatter"
              className="grid grid-cols-[auto_1fr] gap-x-panel gap-y-stack rounded-lg bg-muted/subtle px-card-compact py-card-pad-sm text-xs"
            >
              {facts.map(({ key, value }, index) => (
                <div key={`${index}:${key}`} className="contents">
                  <dt className="font-mono text-muted-foreground">{key}</dt>
                  <dd className="select-text break-words">{value}</dd>
                </div>
              ))}
            </dl>
          )}
          <div data-testid="skill-markdown-preview" className="select-text">
            <Markdown source={body} />
          </div>
        </>
      )}
      {isShown && view === 'source' && (
        <pre
          data-testid="skill-markdown-source"
          className="select-text whitespace-pre-wrap break-words rounded-lg bg-code-background p-card-compact font-mono text-xs"
        >
          {content}
        </pre>
      )}
    </section>
  );
}
