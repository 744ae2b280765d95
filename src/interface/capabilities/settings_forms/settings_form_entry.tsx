/*
 * Draws one row of a settings form as a list item: a header with title, badges, an optional switch
 * and a remove button, and below it a Field for each input of the layout. Nothing is edited
 * locally; values and typed secrets come from the row, and changes go back through the form
 * controller, which puts a changed copy of the row in its state. Changes are addressed by row.key,
 * while index serves for numbering, element ids and test ids.
 */
import { Trash2 } from 'lucide-react';
import { textOf } from '../../../shared/api/json_record';
import { Badge } from '../../design/badge';
import { IconButton } from '../../design/icon_button';
import { Input } from '../../design/input';
import { mergeClasses } from '../../design/merge_classes';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { Switch } from '../../design/switch';
import { SecretInput } from './secret_input';
import { hasStoredSecret, type SettingsFormController, type SettingsFormRow } from './settings_form';
import type { FormInput, SettingsFormLayout } from './settings_form_layout';
import { useSettingsFormTexts } from './settings_form_texts';

/**
 * Any other site stored in a row gets an option of its own in the list, so that the select can
 * show it.
 */
const KNOWN_SITES = ['feishu', 'lark'];

interface FieldProps {
  input: FormInput;
  row: SettingsFormRow;
  index: number;
  form: SettingsFormController;
}

function Field({ input, row, index, form }: FieldProps) {
  const texts = useSettingsFormTexts();
  const { name, label, kind, placeholder } = input;
  // The index keeps the ids apart between rows, since each row draws the same inputs and the label
  // is tied to its control by id.
  const id = `${input.elementId}-${index}`;
  const stored = row.values[name];
  // A stored 42 shows as "42" and turns into text once it is edited; a missing value or one of
  // another type shows as an empty field and stays as it is until then.
  const value = typeof stored === 'string' || typeof stored === 'number' ? String(stored) : '';
  const secretKept = form.spec.kind === 'zuli' ? texts.tokenKept : texts.secretKept;
  // Secrets don't go this way: changeSecret() keeps them beside the values, so hasStoredSecret()
  // still tells what the extension has.
  const set = (next: string | boolean) => form.changeValue(row.key, name, next);

  function draw() {
    // Only an explicit false is off, so an entry without the field shows as on.
    if (kind === 'switch')
      return <Switch id={id} size="sm" checked={stored !== false} onCheckedChange={set} />;
    // The field holds only what has been typed; the placeholder tells whether a secret is stored.
    // Emptying it again leaves the stored one alone, since blank secrets are dropped on save.
    if (kind === 'password') {
      return (
        <SecretInput
          id={id}
          label={label}
          toggleTestid={`${input.elementId}-toggle-${index}`}
          placeholder={hasStoredSecret(row, name) ? secretKept : placeholder}
          value={row.secrets[name] ?? ''}
          onValueChange={(secret) => form.changeSecret(row.key, name, secret)}
        />
      );
    }
    if (kind === 'site') {
      // A blank site shows as feishu, but nothing is written to the row until the user picks one.
      const site = value.trim() || 'feishu';
      return (
        <Select value={site} onValueChange={set}>
          <SelectTrigger id={id} className="w-full" />
          <SelectContent>
            <SelectItem value="feishu">{texts.feishuSite}</SelectItem>
            <SelectItem value="lark">{texts.larkSite}</SelectItem>
            {!KNOWN_SITES.includes(site) && <SelectItem value={site}>{texts.customSite(site)}</SelectItem>}
          </SelectContent>
        </Select>
      );
    }
    return (
      <Input
        id={id}
        placeholder={placeholder}
        spellCheck={false}
        autoComplete="off"
        value={value}
        onValueChange={set}
      />
    );
  }
  const isSwitch = kind === 'switch';
  return (
    <div
      className={mergeClasses(
        'flex min-w-none gap-control-tight',
        isSwitch ? 'items-center justify-between' : 'flex-col',
      )}
    >
      <label htmlFor={id} className="font-medium text-xs">
        {label}
      </label>
      {draw()}
    </div>
  );
}

interface SettingsFormEntryProps {
  row: SettingsFormRow;
  index: number;
  form: SettingsFormController;
  layout: SettingsFormLayout;
}

/** One entry of an extension's settings. */
export function SettingsFormEntry({ row, index, form, layout }: SettingsFormEntryProps) {
  const texts = useSettingsFormTexts();
  const { kind } = form.spec;
  const words = texts.kinds[kind];
  // Counts from 1, as the message of save() about a missing app id does.
  const title = words.entry(index + 1);
  const shortTitle = `${words.noun} #${index + 1}`;
  // The app id goes before the entry's own id; with neither the badge is left out.
  const id = (textOf(row.values, 'appId') || textOf(row.values, 'id')).trim();
  const secretFields = layout.inputs.filter((input) => input.kind === 'password');
  // Looks at the row's values, so a secret just typed doesn't change the badge before it is saved.
  // With no secret fields every() gives true, which is why the badge also asks for their number.
  const hasSecrets = secretFields.every(({ name }) => hasStoredSecret(row, name));
  const { enableField } = layout;
  return (
    <li
      data-testid={`plugin-settings-row-${index}`}
      data-row-kind={kind}
      className="flex flex-col gap-card-gap rounded-lg border border-border-subtle bg-card p-card-compact shadow-sm"
    >
      <header className="flex flex-wrap items-center gap-item-gap">
        <div className="flex min-w-preset flex-1 flex-col gap-micro">
          <div className="flex flex-wrap items-center gap-control-tight">
            <h4 className="font-semibold text-sm">{title}</h4>
            {id !== '' && (
              <Badge
                variant="secondary"
                size="2xs"
                title={id}
                testid={`plugin-settings-row-appid-badge-${index}`}
                className="min-w-none max-w-preset font-mono"
              >
                <span className="truncate">{id}</span>
              </Badge>
            )}
            {secretFields.length > 0 && (
              <Badge variant={hasSecrets ? 'success' : 'warning'} size="2xs">
                {hasSecrets ? texts.hasSecret : texts.noSecret}
              </Badge>
            )}
          </div>
          <p className="text-muted-foreground text-xs">{words.hint}</p>
        </div>
        {enableField && (
          <span className="flex items-center gap-control-tight text-muted-foreground text-xs">
            {texts.enable}
            <Switch
              size="sm"
              testid={`plugin-settings-row-enabled-${index}`}
              aria-label={`${texts.enable} ${shortTitle}`}
              checked={row.values[enableField] !== false}
              onCheckedChange={(isOn) => form.changeValue(row.key, enableField, isOn)}
            />
          </span>
        )}
        <IconButton
          variant="ghost"
          size="icon-sm"
          testid={`plugin-settings-row-remove-${index}`}
          tip={texts.removeEntry(shortTitle)}
          onClick={() => form.removeRow(row.key)}
        >
          <Trash2 aria-hidden />
        </IconButton>
      </header>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,13rem),1fr))] gap-card-gap">
        {layout.inputs.map((input) => (
          <Field key={input.name} input={input} row={row} index={index} form={form} />
        ))}
      </div>
    </li>
  );
}
