/*
 * Draws an actor from loosely typed props, with a portrait on one side and details on the other.
 * Each prop first goes through the readers of card_values, which turn a wrong or absent value into
 * an empty text or list. The markup then only has to leave out what is empty. Several facts can
 * come from more than one prop, and the first that is filled wins.
 */
import { UserRound } from 'lucide-react';
import { hasScheme } from '../../../shared/addresses';
import { CardAudio, CardImage, KeyValues } from './card_parts';
import { useCardTexts } from './card_texts';
import { isDirectAddress, rowsOf, textOf, textsOf } from './card_values';
import type { OpenUiComponentProps } from './openui_element';

/** A performer: the face, the voice and what stays the same in every role. */
export function ActorCard({ props }: OpenUiComponentProps) {
  const texts = useCardTexts();
  const name = typeof props.name === 'string' ? props.name : '';
  // The name may carry a code after a middle dot: "Lin · A7" gives "Lin" and "A7", while "Lin"
  // alone gives the code "ACTOR". Without any filled part the name itself is used. Parts after the
  // second appear only in the heading, which shows the whole name.
  const [displayName = name, code = 'ACTOR'] = name
    .split('·')
    .map((part) => part.trim())
    .filter(Boolean);
  const baseline = textOf(props.baselineSummary);
  const subtitle = [textOf(props.title), textOf(props.role)].filter(Boolean).join(' · ');
  // With the title "Lead", the role "Judge" and no baseline, "Lead" stands under the portrait and
  // "Lead · Judge" under the heading. With a baseline, that takes the first place and the second
  // line is left out.
  const summary = baseline || textOf(props.title);
  // The fallback uses || because textOf gives an empty text, never null, for what is absent.
  const face = textOf(props.faceRef) || textOf(props.avatar);
  const voice = textOf(props.voiceId) || textOf(props.voice);
  const voiceSample = textOf(props.voiceSampleRef);
  const views = rowsOf(props.turnaroundViews);
  const turnaround = textOf(props.turnaroundRef);
  const identityAnchors = rowsOf(props.identityAnchors);
  // Specs replace the anchors only when no anchor row is filled; the bio shows only when both are
  // empty.
  const anchors = identityAnchors.length > 0 ? identityAnchors : rowsOf(props.specs);
  const truth = rowsOf(props.modelTruth);
  const tags = textsOf(props.tags);
  const bio = textOf(props.bio);

  // A face that is a plain word and no address is passed on as empty, so CardImage shows the
  // placeholder and does not look for a resource. The initial is taken by spreading the name,
  // which keeps a character made of two code units whole. The turnaround text appears only when
  // there are no views to draw.
  return (
    <article className="openui-card" data-testid="openui-actor-card" data-actor-layout>
      <section data-testid="openui-actor-face-master" data-actor-portrait>
        <span className="openui-badge">{texts.master}</span>
        <div data-actor-image>
          <CardImage
            href={hasScheme(face) || isDirectAddress(face) ? face : ''}
            alt={name}
            caption={texts.face}
            placeholder={
              <span className="openui-initial">
                <UserRound aria-hidden />
                {[...displayName][0]}
              </span>
            }
          />
        </div>
        <p>
          <b>{displayName}</b> <code>{code}</code>
        </p>
        {summary && <p className="openui-muted">{summary}</p>}
      </section>
      <section data-actor-details>
        <h3>{name}</h3>
        {!baseline && subtitle && <p className="openui-muted">{subtitle}</p>}
        {tags.length > 0 && (
          <p className="openui-chips">
            {tags.map((tag, index) => (
              <span key={index}>{tag}</span>
            ))}
          </p>
        )}
        {(voice || voiceSample) && (
          <div data-testid="openui-actor-voice-master">
            {voice && (
              <p>
                {texts.voice} · <code>{voice}</code>
              </p>
            )}
            <CardAudio href={voiceSample} caption={texts.voiceSample} />
          </div>
        )}
        {views.length > 0 && (
          <div className="openui-turnaround" data-testid="openui-actor-turnaround-grid">
            {views.map(([label, address], index) => (
              <figure key={index}>
                <CardImage href={textOf(address)} alt={textOf(label)} />
                <figcaption>{textOf(label)}</figcaption>
              </figure>
            ))}
          </div>
        )}
        {views.length === 0 && turnaround && (
          <p data-testid="openui-actor-turnaround">
            {texts.turnaround}
            <code>{turnaround}</code>
          </p>
        )}
        {anchors.length > 0 ? (
          <section data-testid="openui-actor-identity-anchors">
            <KeyValues layout="grid" rows={anchors} />
          </section>
        ) : (
          bio && <p>{bio}</p>
        )}
        {truth.length > 0 && (
          <section data-testid="openui-actor-model-truth">
            <KeyValues layout="list" rows={truth} />
          </section>
        )}
      </section>
    </article>
  );
}
