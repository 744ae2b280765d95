/*
 * Draws the settings form of an extension from the state of the controller it is given, and keeps
 * no state of its own. Mounting starts the load, and the store then decides which parts appear: a
 * load error with a button to try again, a loading line, a hint for an empty list, the rows and a
 * notice. Clicks go back to the controller, whose new state draws the form again.
 */
import { useStore } from '@nanostores/react';
import { Plus } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../design/button';
import { LoadingLine } from '../../design/loading_line';
import { ErrorLine } from '../../design/message_lines';
import { useCapabilityTexts } from '../capability_texts';
import { RobotQrBar } from './robot_qr_bar';
import type { SettingsFormController } from './settings_form';
import { SettingsFormEntry } from './settings_form_entry';
import { layOutForm } from './settings_form_layout';
import { useSettingsFormTexts } from './settings_form_texts';

/** The settings of an extension, which keeps them itself; the form's caller has the button that saves. */
export function PluginSettingsForm({ form }: { form: SettingsFormController }) {
  const texts = useSettingsFormTexts();
  const { readAgain } = useCapabilityTexts();
  // The parts are not exclusive: existing rows stay visible during a load or beside an error,
  // whereas the empty hint and the add button wait until loading has ended without an error.
  const { rows, isLoading, loadError, notice } = useStore(form.state);
  const { kind } = form.spec;
  const words = texts.kinds[kind];
  // Worked out once per render from the spec and texts, and shared by all entries.
  const layout = layOutForm(form.spec, texts);
  // Loads again when another controller is passed, so the caller must keep the same object between
  // renders; a new one each time would start a load after every render.
  useEffect(() => {
    form.load();
  }, [form]);

  return (
    <div data-testid="plugin-settings-panel" className="flex flex-col gap-card-gap">
      {kind === 'feishu' && <RobotQrBar form={form} />}
      {loadError && (
        <ErrorLine testid="plugin-settings-load-error">
          <span className="min-w-none flex-1 select-text break-words">{texts.loadFailed(loadError)}</span>
          <Button variant="outline" size="xs" onClick={form.load}>
            {readAgain}
          </Button>
        </ErrorLine>
      )}
      {isLoading && <LoadingLine>{texts.loading}</LoadingLine>}
      {!isLoading && !loadError && rows.length === 0 && (
        <div
          data-testid="plugin-settings-empty"
          className="flex flex-col gap-stack rounded-lg border border-border border-dashed p-section text-center"
        >
          <p className="font-medium text-sm">{texts.nothingYet(words.list)}</p>
          <p className="text-muted-foreground text-xs">{words.emptyHint}</p>
        </div>
      )}
      {rows.length > 0 && (
        <ul className="flex flex-col gap-card-gap">
          {rows.map((row, index) => (
            <SettingsFormEntry key={row.key} row={row} index={index} form={form} layout={layout} />
          ))}
        </ul>
      )}
      {!isLoading && !loadError && (
        <Button
          variant="outline"
          size="sm"
          testid="plugin-settings-add-row"
          className="self-start"
          onClick={form.addRow}
        >
          <Plus aria-hidden />
          {words.add}
        </Button>
      )}
      {notice && (
        <p role="status" data-testid="plugin-settings-notice" className="text-success-foreground-aa text-sm">
          {notice}
        </p>
      )}
    </div>
  );
}
