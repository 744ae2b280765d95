/*
 * Draws a role with its looks, its facts and, when there are emotions, a palette with a stage for
 * the chosen one. The chosen look and emotion are kept as indexes under keys that contain the
 * role's name, outside the props. Since the props can change under them, each index is checked
 * against the current list before use. A stage that lacks a picture or a sound offers a button,
 * which passes the performer, the emotion and the session to requestEmotionAssets. Child nodes go
 * back to renderNode, so this card need not know what they are.
 */
import { useKeptCount } from '../../design/collapsible/kept_state';
import { useProjectResourceScope } from '../project_resource_scope';
import { CardAudio, CardImage, KeyValues } from './card_parts';
import { useCardTexts } from './card_texts';
import {
  type Emotion,
  emotionTone,
  type Look,
  readEmotions,
  readLooks,
  rowsOf,
  textOf,
  textsOf,
} from './card_values';
import { type Performer, requestEmotionAssets } from './emotion_assets';
import type { OpenUiComponentProps } from './openui_element';

/**
 * The initial stands in when the look has no address, or when nothing can render its resource. The
 * name is trimmed first, so that it does not come out as a space.
 */
function ActiveLook({ look, name }: { look: Look; name: string }) {
  return (
    <figure data-testid="openui-character-active-look" data-look-title={look.title}>
      <CardImage
        href={look.uri}
        alt={`${name} · ${look.title}`}
        caption={look.title}
        placeholder={<span className="openui-initial">{[...name.trim()][0]}</span>}
      />
      {look.note && <figcaption>{look.note}</figcaption>}
    </figure>
  );
}

/**
 * Picture and sound are judged apart. With a picture but no sound, the picture shows and the
 * button is still there; with both, the button goes. The note on acting belongs to the picture and
 * is left out without one.
 */
function EmotionStage({ emotion, performer }: { emotion: Emotion; performer: Performer }) {
  const texts = useCardTexts();
  const { key, label, imageUri, audioUri, sampleLine, cueNote } = emotion;
  const caption = `${performer.name} · ${label}`;
  // Undefined outside a project scope; the request is then passed on without a session.
  const sessionId = useProjectResourceScope()?.sessionId;
  return (
    <div className="openui-stage" data-testid="openui-emotion-stage" data-emotion-key={key}>
      {imageUri ? (
        <figure data-testid="openui-emotion-expression">
          <CardImage href={imageUri} alt={caption} />
          {cueNote && <figcaption>{cueNote}</figcaption>}
        </figure>
      ) : (
        <p className="openui-missing" data-testid="openui-emotion-expression-empty">
          {texts.noExpression}
        </p>
      )}
      <p>
        <b>{label}</b> <code>{key}</code>
      </p>
      {sampleLine && <p data-testid="openui-emotion-sample-line">{texts.quote(sampleLine)}</p>}
      {audioUri && (
        <div data-testid="openui-emotion-audio">
          <CardAudio href={audioUri} caption={`${label} · ${texts.sample}`} />
        </div>
      )}
      {(!imageUri || !audioUri) && (
        <button
          type="button"
          className="openui-generate"
          data-testid="openui-emotion-generate-btn"
          onClick={() => requestEmotionAssets(performer, emotion, sessionId)}
        >
          ✦ {texts.generate(label)}
        </button>
      )}
    </div>
  );
}

interface EmotionPaletteProps {
  emotions: readonly Emotion[];
  performer: Performer;
}

/**
 * The pressed swatch is found by comparing emotions, not indexes, so the right one is marked even
 * when the kept index is out of range.
 */
function EmotionPalette({ emotions, performer }: EmotionPaletteProps) {
  const texts = useCardTexts();
  const [selected, select] = useKeptCount(`emotion:${performer.name}`);
  // A kept index of 4 with only 3 emotions falls back to the last one. An empty list gives
  // undefined, and no stage is drawn.
  const shown = emotions[selected] ?? emotions.at(-1);
  return (
    <section data-testid="openui-character-emotion-palette" data-character-palette>
      {/* biome-ignore lint/a11y/useSemanticElements: a row of buttons, not a form. */}
      <div className="openui-choices" role="group" aria-label={texts.emotions}>
        {emotions.map((emotion, index) => (
          <button
            key={index}
            type="button"
            data-testid="openui-emotion-swatch"
            data-emotion-key={emotion.key}
            aria-pressed={emotion === shown}
            onClick={() => select(index)}
          >
            <i style={{ background: `var(--${emotionTone(emotion.key)})` }} />
            {emotion.label}
          </button>
        ))}
      </div>
      {shown && <EmotionStage emotion={shown} performer={performer} />}
    </section>
  );
}

/** A role: how it looks, what it feels and how it speaks. */
export function CharacterCard({ props, renderNode }: OpenUiComponentProps) {
  const texts = useCardTexts();
  const name = typeof props.name === 'string' ? props.name : '';
  // Kept under the name, so it is found again after remounting; a role with another name has its
  // own choice.
  const [selectedLook, selectLook] = useKeptCount(`look:${name}`);
  const performer = { name, actorRef: textOf(props.actorRef) };
  const looks = readLooks(props);
  // As with emotions, an index beyond the list gives the last look, and no looks give undefined.
  const look = looks[selectedLook] ?? looks.at(-1);
  const emotions = readEmotions(props);
  // One prop may mix two forms: in the tags ["tall", ["hair", "black"]], "tall" becomes a chip and
  // the pair a row of the appearance section. Likewise, plain texts in the palette become chips,
  // while its rows become emotions.
  const chips = [...textsOf(props.tags), ...textsOf(props.emotionPalette)];
  // A palette written as one text has neither rows nor chips, so it is shown as the note, unless
  // there is a bio.
  const note = textOf(props.bio) || textOf(props.emotionPalette);
  const specs = rowsOf(props.specs);
  // The voice rows stand in for the palette and are dropped once there are emotions. Sections
  // without rows are filtered out here, so no empty frame is drawn; the ids serve as both keys and
  // test ids.
  const sections = [
    { id: 'openui-character-narrative', rows: rowsOf(props.narrative) },
    { id: 'openui-character-appearance', rows: rowsOf(props.tags) },
    { id: 'openui-character-acting-habits', rows: rowsOf(props.actingHabits) },
    {
      id: 'openui-character-performance-voice',
      rows: emotions.length === 0 ? rowsOf(props.performanceVoice) : [],
    },
  ].filter(({ rows }) => rows.length > 0);

  // data-solo is present only without emotions: undefined makes React leave the attribute out,
  // while an empty text sets it. Tabs need at least two looks, since one leaves nothing to choose.
  return (
    <article className="openui-card" data-testid="openui-character-card" data-character-layout>
      <section
        data-testid="openui-character-looks"
        data-character-looks
        data-solo={emotions.length === 0 ? '' : undefined}
      >
        <span className="openui-badge">{texts.character}</span>
        <h3>{name}</h3>
        <p className="openui-muted">{textOf(props.role)}</p>
        {performer.actorRef && (
          <p className="openui-muted" data-testid="openui-character-actor-ref">
            {texts.playedBy}
            {performer.actorRef}
          </p>
        )}
        {chips.length > 0 && (
          <p className="openui-chips">
            {chips.map((chip, index) => (
              <span key={index}>{chip}</span>
            ))}
          </p>
        )}
        {look && <ActiveLook look={look} name={name} />}
        {looks.length > 1 && (
          // biome-ignore lint/a11y/useSemanticElements: a row of buttons, not a form.
          <div className="openui-choices" role="group" aria-label={texts.looks}>
            {looks.map((choice, index) => (
              <button
                key={index}
                type="button"
                data-testid="openui-character-look-tab"
                aria-pressed={index === selectedLook}
                onClick={() => selectLook(index)}
              >
                {choice.title}
              </button>
            ))}
          </div>
        )}
        {sections.map(({ id, rows }) => (
          <section key={id} data-testid={id}>
            <KeyValues layout="grid" rows={rows} />
          </section>
        ))}
        {note && <p>{note}</p>}
        {specs.length > 0 && <KeyValues layout="grid" rows={specs} />}
      </section>
      {emotions.length > 0 && <EmotionPalette emotions={emotions} performer={performer} />}
      {props.children !== undefined && <div data-character-children>{renderNode(props.children)}</div>}
    </article>
  );
}
