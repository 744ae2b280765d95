/*
 * Draws the dialog in which a group's connector is added or edited: step 1 picks a kind from
 * cards, step 2 fills in its settings. The form, the step and the saving state live in a store
 * that the dialog creates once and hands to its parts. The parts subscribe to that store and write
 * back through its methods, so they hold no form values of their own. The cards combine the fixed
 * presets with the plugins that the store reads after opening, so the list can grow while the
 * dialog is shown. A new connector starts on step 1, an existing one goes straight to step 2.
 */
import { useStore } from '@nanostores/react';
import { Check } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { listExtensionBundles, runExtensionTool } from '../../data/extension_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField, FormStack } from '../../design/form_field';
import { Input } from '../../design/input';
import { mergeClasses } from '../../design/merge_classes';
import { Switch } from '../../design/switch';
import { Textarea } from '../../design/textarea';
import { fieldKeys } from '../field_keys';
import {
  type ConnectorEditorStore,
  type ConnectorEditorSurroundings,
  createConnectorEditor,
} from './connector_editor_store';
import { ConnectorIcon } from './connector_icon';
import {
  CAPABILITIES,
  CONNECTOR_PRESETS,
  type ConnectorKind,
  findPreset,
  type InstalledConnectorPlugin,
  RSS_PLUGIN_ID,
  WEBHOOK_PLUGIN_ID,
} from './connector_kinds';
import { type ConnectorTexts, useConnectorTexts } from './connector_texts';
import { RobotFields } from './robot_fields';

/**
 * What one radio card shows. Its kind is also the React key and the value compared with the form,
 * so two cards must not share one.
 */
interface KindCard {
  kind: ConnectorKind;
  title: string;
  text: string;
  badge?: string;
  testId: string;
}

/**
 * Puts the presets before the installed plugins. The two groups can't clash on a kind, because the
 * loader of the plugins leaves out ids that belong to a preset. A plugin has no text of its own
 * here: it shows its name and the same general line as the other plugins.
 */
const listCards = (plugins: readonly InstalledConnectorPlugin[], texts: ConnectorTexts): KindCard[] => [
  ...CONNECTOR_PRESETS.map(({ kind, name }) => ({
    kind,
    ...texts.presets[name],
    badge: kind === 'feishu' ? texts.external : undefined,
    testId: `channel-preset-${name}`,
  })),
  ...plugins.map(({ id, name }) => ({
    kind: id,
    title: name,
    text: texts.installed,
    badge: texts.external,
    testId: `channel-preset-plugin-${id}`,
  })),
];

interface PartProps {
  editor: ConnectorEditorStore;
}

/**
 * Offers the cards as native radio buttons that are hidden from sight but not from the keyboard or
 * screen readers. That is why the card's frame, focus ring and check mark are styled from the
 * state of the input inside it. A choice only changes the form; moving on to the settings takes
 * the button in the footer.
 */
function KindStep({ editor, cards }: PartProps & { cards: readonly KindCard[] }) {
  const texts = useConnectorTexts();
  const { form } = useStore(editor.state);
  return (
    <div
      role="radiogroup"
      aria-label={texts.chooseKind}
      className="grid grid-cols-2 gap-item-gap"
      // Nobody misses the choice when the dialog is closed.
      onInput={(event) => event.stopPropagation()}
    >
      {cards.map(({ kind, title, text, badge, testId }) => (
        <label
          key={kind}
          data-testid={testId}
          className="group flex cursor-pointer items-start gap-item-gap rounded-lg border border-border-subtle bg-card p-card-compact transition-colors hover:border-accent-border has-checked:border-ring has-checked:bg-accent/half has-focus-visible:ring-2 has-focus-visible:ring-ring"
        >
          <input
            type="radio"
            name="connector-kind"
            className="sr-only"
            aria-label={title}
            checked={kind === form.kind}
            onChange={() => editor.chooseKind(kind)}
          />
          <ConnectorIcon pluginId={kind} className="mt-micro size-icon-sm shrink-0 text-muted-foreground" />
          <span className="flex min-w-none flex-1 flex-col gap-micro">
            <span className="flex flex-wrap items-center gap-x-item-gap-sm">
              <span className="min-w-none break-words font-medium text-sm">{title}</span>
              {badge && (
                <Badge variant="secondary" size="2xs">
                  {badge}
                </Badge>
              )}
            </span>
            <span className="text-muted-foreground text-xs leading-relaxed">{text}</span>
          </span>
          <Check
            aria-hidden
            className="mt-micro size-icon-xs shrink-0 opacity-0 group-has-checked:opacity-100"
          />
        </label>
      ))}
    </div>
  );
}

/**
 * Wraps the switch in its label, so that a click on the text toggles it too. The checked state and
 * its handler pass through untouched, which leaves the value with the caller.
 */
function LabelledSwitch({
  label,
  isRow = true,
  ...rest
}: {
  label: string;
  /** Has the whole width to itself, with the switch at its end. */
  isRow?: boolean;
  checked: boolean;
  onCheckedChange(on: boolean): void;
}) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control
    <label className={mergeClasses('flex items-center gap-item-gap text-sm', isRow && 'justify-between')}>
      {label}
      <Switch size="sm" aria-label={label} {...rest} />
    </label>
  );
}

/**
 * Picks the fields that only certain kinds have. Kinds that need nothing beyond the common
 * settings get null, and their remaining inputs come from the preset's scope fields in the step
 * around this.
 */
function KindFields({ editor }: PartProps): ReactNode {
  const texts = useConnectorTexts();
  // The whole form is read here, so a change of kind swaps the fields at once.
  const { form } = useStore(editor.state);
  const { changeForm } = editor;
  if (form.kind === 'zuli' || form.kind === 'feishu') return <RobotFields editor={editor} kind={form.kind} />;
  // The webhook and the RSS kind write to the same form member, filterKey; only the label differs.
  // What was typed for one therefore still stands there after a switch to the other.
  if (form.kind === WEBHOOK_PLUGIN_ID) {
    return (
      <FormField label={texts.optional(texts.filterKey)}>
        <Input
          placeholder={texts.filterKeyPlaceholder}
          value={form.filterKey}
          onValueChange={(filterKey) => changeForm({ filterKey })}
        />
      </FormField>
    );
  }
  // From here on the kind is RSS. Its address is required, though not marked by the input itself:
  // the store blocks saving while it is blank, and Enter in the field runs the same guarded save
  // as the button.
  if (form.kind !== RSS_PLUGIN_ID) return null;
  return (
    <>
      <FormField label={texts.feedUrl}>
        <Input
          inputMode="url"
          spellCheck={false}
          placeholder="https://example.com/feed.xml"
          value={form.feedUrl}
          onValueChange={(feedUrl) => changeForm({ feedUrl })}
          onKeyDown={fieldKeys({ onEnter: editor.save })}
        />
      </FormField>
      <FormField label={texts.optional(texts.keywords)}>
        <Input value={form.filterKey} onValueChange={(filterKey) => changeForm({ filterKey })} />
      </FormField>
    </>
  );
}

/**
 * Lays out the settings from what is known about the kind: its own fields, then one input for each
 * scope field of the preset, then the capabilities and switches. The wake switch appears only
 * while the connector may receive. Hiding it doesn't reset its value, but the input that is built
 * for saving counts it as off without the ingress capability.
 */
function SettingsStep({ editor }: PartProps) {
  const texts = useConnectorTexts();
  const { form } = useStore(editor.state);
  // Merges only the top level of the form. A nested member such as scope has to be passed whole,
  // which is why the scope inputs spread the current scope before they replace one field;
  // otherwise the other fields would be dropped.
  const { changeForm } = editor;
  // Undefined for the plugin of an installed extension. Such a kind has no scope fields, so it
  // gets a free identity field instead, and the rest of its scope is entered as JSON.
  const preset = findPreset(form.kind);
  return (
    <FormStack className="gap-panel">
      <FormField isRequired label={texts.name}>
        <Input
          required
          autoFocus
          autoComplete="off"
          value={form.name}
          onValueChange={(name) => changeForm({ name })}
          onKeyDown={fieldKeys({ onEnter: editor.save })}
        />
      </FormField>
      <KindFields editor={editor} />
      {preset?.scopeFields.map((field) => (
        <FormField key={field} label={texts.optional(texts.scopeFields[field])}>
          <Input
            autoComplete="off"
            value={form.scope[field]}
            onValueChange={(text) => changeForm({ scope: { ...form.scope, [field]: text } })}
          />
        </FormField>
      ))}
      {!preset && (
        <FormField label={texts.optional(texts.identity)}>
          <Input
            autoComplete="off"
            value={form.identity}
            onValueChange={(identity) => changeForm({ identity })}
          />
        </FormField>
      )}
      <fieldset className="flex flex-col gap-item-gap rounded-lg border border-border-subtle bg-card px-card-compact py-card-pad-sm">
        <legend className="sr-only">{texts.capabilitiesLabel}</legend>
        <div className="flex flex-wrap gap-x-section gap-y-item-gap">
          {CAPABILITIES.map((capability) => (
            <LabelledSwitch
              key={capability}
              isRow={false}
              label={texts.capabilities[capability]}
              checked={form.capabilities.includes(capability)}
              onCheckedChange={(isOn) => editor.setCapability(capability, isOn)}
            />
          ))}
        </div>
      </fieldset>
      <LabelledSwitch
        label={texts.enable}
        checked={form.enabled}
        onCheckedChange={(enabled) => changeForm({ enabled })}
      />
      {form.capabilities.includes('ingress') && (
        <LabelledSwitch
          label={texts.wake}
          checked={form.ingressEnabled}
          onCheckedChange={(ingressEnabled) => changeForm({ ingressEnabled })}
        />
      )}
      <details className="group">
        <summary className="cursor-pointer select-none text-muted-foreground text-xs">{texts.scope}</summary>
        <Textarea
          rows={3}
          size="xs"
          className="mt-item-gap font-mono"
          aria-label={texts.scopeJson}
          placeholder='{"chatId":"…"}'
          value={form.scopeText}
          onValueChange={(scopeText) => changeForm({ scopeText })}
        />
      </details>
    </FormStack>
  );
}

/**
 * The caller passes the data and the save handler; the two ways to reach the extensions are filled
 * in by the component, and are left out here so that they can't be passed twice.
 */
interface ConnectorEditorProps extends Omit<ConnectorEditorSurroundings, 'runTool' | 'listExtensionBundles'> {
  /**
   * Runs when the user cancels or the dialog frame asks to close. Saving doesn't call it from
   * here, so closing after a success is up to the owner of onSave.
   */
  onClose(): void;
}

/** Links the group to a channel outside: first what kind of channel, then its settings. */
export function ConnectorEditor({ onClose, ...surroundings }: ConnectorEditorProps) {
  const texts = useConnectorTexts();
  // The initializer runs once per mount, so the store keeps the props of the first render. To edit
  // another connector the component has to be mounted anew, for example with a different key;
  // changed props alone would leave the old form in place.
  const [editor] = useState(() =>
    createConnectorEditor({
      ...surroundings,
      // Binds the message for a failed tool call, in the language of the first render, so that the
      // store needs to know only the tool and its input.
      runTool: (tool, input) => runExtensionTool(tool, input, texts.toolFailed),
      listExtensionBundles,
    }),
  );
  // Subscribes the dialog to the editor's main state; the form, step, plugins and errors all reach
  // the screen through this line.
  const { step, form, plugins, isSaving, error } = useStore(editor.state);
  // They decide whether the connector can be saved.
  useStore(editor.pickers.zuli.state);
  // isBlocked reads these stores directly, which subscribes nobody. Without the hooks the submit
  // button would stay disabled after a robot was chosen or a pairing ended, until something else
  // caused a render.
  useStore(editor.pickers.feishu.state);
  useStore(editor.qr.state);
  // open returns the function that ends what it began, and the effect uses it as its cleanup.
  // Unmounting thus cancels a running pairing and keeps a save that is still under way from
  // handing over its connector.
  useEffect(() => editor.open(), [editor]);

  // Taken from the props and not from the step, since a new connector also reaches step 2. It
  // decides on the heading, the submit label and whether there is a way back to the kinds.
  const isNew = surroundings.connector === null;
  const cards = listCards(plugins, texts);
  // An existing connector can have a kind without a card, either because the plugins haven't been
  // read yet or because its extension is no longer offered. The general title stands in then.
  const kindTitle = cards.find(({ kind }) => kind === form.kind)?.title ?? texts.externalConnector;
  const heading = isNew ? texts.addTitle : texts.editTitle;
  return (
    <FormDialog isSaving={isSaving} onClose={onClose}>
      <DialogContent testid="team-connector-create-panel" className="overflow-hidden p-none">
        <div className="flex max-h-dialog-viewport min-h-none flex-col">
          <DialogHeader className="px-section pt-section pb-panel">
            <DialogTitle className="flex items-center gap-item-gap">
              {step === 1 ? heading : `${heading} · ${kindTitle}`}
              {step === 1 && (
                <Badge variant="secondary" size="2xs">
                  {texts.step(1)}
                </Badge>
              )}
            </DialogTitle>
            <DialogDescription className={step === 1 ? undefined : 'sr-only'}>
              {step === 1 ? texts.chooseHint : texts.enterSettings(kindTitle)}
            </DialogDescription>
          </DialogHeader>
          <div className="min-h-none flex-1 overflow-y-auto px-section pt-stack pb-panel">
            {step === 1 ? <KindStep editor={editor} cards={cards} /> : <SettingsStep editor={editor} />}
          </div>
          <DialogFooter
            error={step === 2 && error}
            className="static m-none border-border-subtle border-t py-card-gap"
          >
            {step === 2 && isNew && (
              <Button
                variant="ghost"
                className="mr-auto"
                testid="channel-create-back-btn"
                disabled={isSaving}
                onClick={() => editor.enterStep(1)}
              >
                {texts.back}
              </Button>
            )}
            <Button variant="outline" disabled={isSaving} onClick={onClose}>
              {texts.cancel}
            </Button>
            {step === 1 ? (
              <Button testid="channel-create-next-btn" onClick={() => editor.enterStep(2)}>
                {texts.next}
              </Button>
            ) : (
              <Button testid="channel-create-submit-btn" disabled={editor.isBlocked()} onClick={editor.save}>
                {isSaving ? texts.saving : isNew ? texts.addTitle : texts.save}
              </Button>
            )}
          </DialogFooter>
        </div>
      </DialogContent>
    </FormDialog>
  );
}
