/*
 * Shows the components of the generative UI library as a searchable list beside the details of one
 * of them: a live drawing of its example, its signature and the example's source. The drawing gets
 * the example with sample media put in, while the source below it stays unchanged.
 */
import { type ReactNode, useState } from 'react';
import { foldText } from '../../../shared/folded_text';
import OpenUIBlock from '../../rich_content/generative_ui/openui_block';
import { listOpenUIComponents, openUiLibrary } from '../../rich_content/generative_ui/openui_library';
import { useCapabilityTexts } from '../capability_texts';
import { MasterDetail } from './master_detail';

/**
 * Counts the whole library, whatever the search leaves over.
 */
export const GENUI_COMPONENT_COUNT = openUiLibrary.length;

/**
 * Encoded because the "#" of the colours would otherwise begin a fragment and cut the data address
 * short.
 */
const picture = encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 320"><rect width="320" height="320" fill="#cbd5df"/>
  <circle cx="160" cy="124" r="56" fill="#8796a6"/><path d="M48 320a112 112 0 0 1 224 0z" fill="#8796a6"/></svg>`,
);
/**
 * The keys are the file endings that `withSamples` looks for, so a new kind needs both an entry
 * here and a place in its pattern. An address "task:a/b.png" is replaced as a whole by the
 * picture, "task:a.pdf" stays.
 */
const SAMPLES: Readonly<Record<string, string>> = {
  png: `data:image/svg+xml,${picture}`,
  mp3: 'data:audio/wav;base64,UklGRiQAAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQAAAAA=',
};

/** The example as it can be drawn here, where the files that it names don't exist. */
const withSamples = (example: string): string =>
  example.replace(/task:[^"]+\.(png|mp3)/g, (address, type: string) => SAMPLES[type] ?? address);

const code =
  'select-text overflow-auto whitespace-pre-wrap break-words rounded-lg bg-code-background p-card-compact font-mono text-xs';

/** The components that messages can be drawn with, each with an example of itself. */
export function GenuiPanel({ search, empty }: { search: string; empty: ReactNode }) {
  const texts = useCapabilityTexts();
  // Remembers the choice even while the search hides it, so it returns once the search lets it
  // through again.
  const [chosenId, setChosenId] = useState<string>();
  // Expects `search` folded already, as only the component's texts are folded here.
  const found = listOpenUIComponents().filter(({ id, title, name, description }) =>
    foldText(`${id} ${title} ${name} ${description}`).includes(search),
  );
  // Falls back to the first match when nothing is chosen or the choice is filtered out. Without a
  // match it is undefined: no entry is selected and no detail is drawn.
  const component = found.find(({ id }) => id === chosenId) ?? found[0];
  // The ids need a colon, as the test id of an entry is made from the part after it: "x:Card"
  // gives "genui-card-Card".
  const entries = found.map(({ id, title }) => ({ id, title, subtitle: id.toLowerCase() }));
  return (
    <MasterDetail
      testid="genui-master-detail"
      listTestid="genui-component-grid"
      listLabel={texts.genuiList}
      entryTestidOf={(id) => `genui-card-${id.split(':')[1]}`}
      entries={entries}
      selectedId={component?.id}
      onSelect={setChosenId}
      empty={empty}
    >
      {component && (
        <div data-testid="genui-preview-dialog" className="flex flex-col gap-panel">
          <header className="flex flex-col gap-stack">
            <h3 className="font-semibold text-base">{component.title}</h3>
            <p className="select-text font-mono text-2xs text-muted-foreground">{component.id}</p>
            <p className="select-text text-muted-foreground text-sm">{component.description}</p>
          </header>
          <OpenUIBlock key={component.id} text={withSamples(component.example)} />
          <section className="flex flex-col gap-item-gap">
            <h4 className="font-semibold text-sm">{texts.signature}</h4>
            <pre className={code}>{component.signature}</pre>
          </section>
          <section className="flex flex-col gap-item-gap">
            <h4 className="font-semibold text-sm">{texts.example}</h4>
            <pre className={code}>{component.example}</pre>
          </section>
        </div>
      )}
    </MasterDetail>
  );
}
