/*
 * Draws the row of controls below the composer's text, and above it a notice when the chosen model
 * is a problem. The host props decide what is drawn: the mode picks between the model select and
 * the member menu, and several buttons appear only when the host gives their callback. The whole
 * row is memoised by a comparison that takes no notice of renewed callbacks, so a click must not
 * use a callback kept from the last drawing. Handlers here therefore ask composer.host() at the
 * moment of the click.
 */
import { useStore } from '@nanostores/react';
import { ListTodo, LoaderCircle, Paperclip, Zap } from 'lucide-react';
import { memo } from 'react';
import { mergeClasses } from '../../design/merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../design/tooltip';
import { ComposerModelSelect } from '../../model_choice/composer_model_select';
import type { ModelChoiceCommand } from '../../stores/model_choice_store';
import { useMessages } from '../../texts/message_formatter';
import type { ChatComposerProps, ComposerMember } from '../chat_composer_props';
import { type Composer, modelProblemOf } from '../composer';
import { useComposerTexts } from '../composer_texts';
import { CompactionPopover } from '../context/compaction_popover';
import { ContextUsageRing } from '../context/context_usage_ring';
import { VoiceButton } from '../voice/voice_controls';
import { MemberMenu } from './member_menu';
import { ModeSelect } from './mode_select';
import { ModelNotice } from './model_notice';
import { SendButton } from './send_button';
import { ToolbarButton } from './toolbar_button';

/**
 * Here host is only read to draw from. What a click calls is looked up through composer.
 */
interface ComposerToolbarProps {
  host: ChatComposerProps;
  composer: Composer;
}

/**
 * Stands for a host without a modelChoice. This and the two empty constants below live outside the
 * component so that each drawing passes on the same object, where a literal in the markup would be
 * a new prop each time.
 */
const INHERIT: ModelChoiceCommand = { kind: 'inherit' };
const NO_PROVIDERS: NonNullable<ChatComposerProps['availableProviders']> = [];
const NO_NAMES: Readonly<Record<string, string>> = {};

/**
 * The state stays with the host: a click asks for the opposite of what is drawn, and the button
 * changes only once yoloModeEnabled comes back changed. The undefined title must stay after the
 * spread props. ToolbarButton spreads what it gets over its own title, so this removes the
 * browser's tooltip, which would otherwise show beside the drawn one.
 */
function YoloToggle({ host, composer }: ComposerToolbarProps) {
  const t = useMessages();
  // A host that says nothing counts as off, so aria-pressed is false and not absent, and the
  // button is still announced as a toggle.
  const isOn = host.yoloModeEnabled ?? false;
  const label = t(isOn ? 'chat.yoloAutoRunning' : 'chat.yoloOff');
  return (
    <span data-testid="yolo-mode-banner" className="contents">
      <span data-testid="yolo-mode-toggle" className="contents">
        <Tooltip>
          <TooltipTrigger
            aria-label={label}
            description=""
            aria-pressed={isOn}
            onClick={() => composer.host().onYoloChange?.(!isOn)}
            child={({ props }) => (
              <ToolbarButton
                testid="yolo-mode-indicator"
                label={label}
                {...props}
                title={undefined}
                className="aria-pressed:bg-warning-muted aria-pressed:text-warning-foreground-aa"
              >
                <Zap aria-hidden data-testid="yolo-mode-icon" />
              </ToolbarButton>
            )}
          />
          <TooltipContent side="top" sideOffset={8}>
            {label}
          </TooltipContent>
        </Tooltip>
      </span>
    </span>
  );
}

/**
 * Buttons for the characters that open a menu when typed. Each hands its character to startWord,
 * so that clicking and typing can share the menus.
 */
function TriggerButtons({ composer }: { composer: Composer }) {
  const texts = useComposerTexts();
  // The const assertion keeps each entry a triple of fixed types, which lets the destructuring
  // below tell the character from the label and the name.
  const triggers = [
    ['/', texts.typeSlash, 'slash'],
    ['@', texts.typeAt, 'mention'],
    ['#', texts.typeHash, 'skill'],
  ] as const;
  return triggers.map(([character, label, name]) => (
    <ToolbarButton
      key={character}
      label={label}
      testid={`composer-${name}-button`}
      onClick={() => composer.menus.startWord(character)}
      className="font-mono"
    >
      {character}
    </ToolbarButton>
  ));
}

/** Says that files are on their way into the draft, and that a message waits for them or for dictated words. */
function ArrivalNote({ composer }: { composer: Composer }) {
  const texts = useComposerTexts();
  // Subscribed here and not in the toolbar, so a change of arrival redraws this note alone and
  // gets past the toolbar's memo.
  const arrival = useStore(composer.arrival);
  // Past this line arrival can only be one of the keys of notes, which the lookup below relies on.
  // A new state needs a text there.
  if (arrival === 'none') return null;
  const notes = {
    arriving: texts.addingFiles,
    'sent when there': texts.sendsWithFiles,
    'sent when written down': texts.sendsWithWords,
  };
  return (
    <span
      role="status"
      data-testid="composer-arrival"
      className="appear-late flex items-center gap-stack text-muted-foreground text-xs"
    >
      <LoaderCircle aria-hidden className="size-icon-xs animate-spin" />
      {notes[arrival]}
    </span>
  );
}

/**
 * Names the model for the context ring. An explicitly chosen pair wins over the effective provider
 * and model, and the two sources are never mixed. With provider 'p1', model 'm1' and the display
 * name 'Local' this gives 'Local/m1'; without a display name 'p1/m1'; without a provider 'm1';
 * without a model an empty text.
 */
function modelLabelOf(host: ChatComposerProps): string {
  const { modelChoice, effectiveProvider, effectiveModelId, providerDisplayNames = NO_NAMES } = host;
  const isPair = modelChoice?.kind === 'pair';
  const provider = isPair ? modelChoice.providerName : effectiveProvider;
  const modelId = isPair ? modelChoice.modelId : effectiveModelId;
  if (!modelId) return '';
  // An empty display name falls back to the provider's own name, too, which ?? would not do.
  return provider ? `${providerDisplayNames[provider] || provider}/${modelId}` : modelId;
}

/**
 * A host that can select whole members gets the member's id. Otherwise the member's first instance
 * is selected, and a member without instances then does nothing.
 */
function pickMember({ memberId, instances }: ComposerMember, composer: Composer): void {
  const { onSelectMember, onSelectInstance } = composer.host();
  const [first] = instances;
  if (onSelectMember) onSelectMember(memberId);
  else if (first) onSelectInstance?.(memberId, first);
}

/**
 * Two empty lists count as equal although they are different objects, so a host may write [] anew
 * each time without a redraw.
 */
const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;

/** A screen may make its callbacks anew each time, which doesn't show here. */
function isSameToolbar(before: ComposerToolbarProps, now: ComposerToolbarProps): boolean {
  // Only the host's props are compared; a new composer alone causes no redraw. The names of both
  // sides are joined, so that a prop which was added or left out is noticed as well.
  const [oldMembers, newMembers] = [new Map(Object.entries(before.host)), new Map(Object.entries(now.host))];
  return [...new Set([...oldMembers.keys(), ...newMembers.keys()])].every((name) => {
    const [left, right] = [oldMembers.get(name), newMembers.get(name)];
    // Both sides must be functions. When onToggleTodo goes from a function to undefined, this is
    // false and Object.is fails, so the toolbar is drawn again and the button goes. A list with
    // entries that is made anew also counts as a change.
    const areCallbacks = typeof left === 'function' && typeof right === 'function';
    return areCallbacks || Object.is(left, right) || (isEmptyList(left) && isEmptyList(right));
  });
}

export const ComposerToolbar = memo(function ComposerToolbar({ host, composer }: ComposerToolbarProps) {
  const t = useMessages();
  const { mode = 'solo', members = [], providerDisplayNames = NO_NAMES, isStreaming = false } = host;
  const isTeam = mode === 'team';
  // A lack of any models is told in both modes. Other problems concern the model chosen here, and
  // a team conversation has no model select, so they are shown only outside it.
  const problem = modelProblemOf(host);
  // Preventing the default of mousedown keeps the browser from moving the focus to the pressed
  // button, while the click still comes. onToggleProjectGoal is wrapped only if the host has one,
  // because MemberMenu shows its item whenever it gets a handler.
  return (
    <>
      {problem && (problem === 'noModels' || !isTeam) && (
        <ModelNotice problem={problem} host={host} composer={composer} />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a click on a button leaves the caret in the text */}
      <div
        onMouseDown={(event) => {
          // Menus and popovers are its children, too, but stand elsewhere.
          if (event.target instanceof Node && event.currentTarget.contains(event.target))
            event.preventDefault();
        }}
        className="flex items-center gap-item-gap border-border-subtle border-t p-control-tight"
      >
        <div className="flex min-w-none flex-1 flex-wrap items-center gap-micro">
          {host.showModeToggle && (
            <ModeSelect
              mode={mode}
              onModeChange={(next) => composer.host().onModeChange?.(next)}
              writeOn={composer.draft.focus}
            />
          )}
          {!isTeam && host.onSelectModel && (
            <ComposerModelSelect
              modelChoice={host.modelChoice ?? INHERIT}
              primaries={host.primaries ?? null}
              primariesError={host.primariesError}
              availableProviders={host.availableProviders ?? NO_PROVIDERS}
              providerDisplayNames={providerDisplayNames}
              defaultProvider={host.effectiveProvider}
              defaultModelId={host.effectiveModelId}
              showModelIcon={host.showModelIcon}
              onSelectModel={(choice) => composer.host().onSelectModel?.(choice)}
              writeOn={composer.draft.focus}
            />
          )}
          {isTeam && members.length > 0 && (
            <MemberMenu
              members={members}
              activeMemberId={host.activeMemberId}
              activeInstanceId={host.activeInstanceId}
              projectGoalOpen={host.projectGoalOpen}
              onToggleProjectGoal={
                host.onToggleProjectGoal && (() => composer.host().onToggleProjectGoal?.())
              }
              onPick={(member) => pickMember(member, composer)}
              writeOn={composer.draft.focus}
            />
          )}
          <YoloToggle host={host} composer={composer} />
          {host.onAttachFiles && (
            <ToolbarButton
              label={t('chat.attachFile')}
              testid="attach-file-button"
              disabled={host.attachDisabled}
              onClick={composer.attachFiles}
            >
              <Paperclip aria-hidden />
            </ToolbarButton>
          )}
          <TriggerButtons composer={composer} />
          {host.onToggleTodo && (
            <ToolbarButton
              label={t('todo.toggle')}
              testid="todo-toggle"
              aria-pressed={host.todoPanelOpen ?? false}
              onClick={() => composer.host().onToggleTodo?.()}
            >
              <ListTodo aria-hidden />
            </ToolbarButton>
          )}
          <ContextUsageRing
            preview={composer.preview}
            actions={composer.context}
            isStreaming={isStreaming}
            modelLabel={modelLabelOf(host)}
            providerDisplayNames={providerDisplayNames}
          />
          <CompactionPopover
            actions={composer.context}
            preview={composer.preview}
            hasSession={!!host.sessionId}
          />
        </div>
        <div className={mergeClasses('flex shrink-0 items-center gap-control-tight self-end')}>
          <ArrivalNote composer={composer} />
          <VoiceButton voice={composer.voice} />
          <SendButton host={host} composer={composer} />
        </div>
      </div>
    </>
  );
}, isSameToolbar);
