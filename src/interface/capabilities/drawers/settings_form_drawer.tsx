/*
 * Shows the settings form of one extension in a drawer, with buttons to save and cancel. The form
 * object made here holds the values and the state of saving, and reaches the extension through
 * `runToolOf`; the drawer only follows that state. A successful save closes the drawer and then
 * tells the user, a failed one leaves it open with the error beside the buttons.
 */
import { useStore } from '@nanostores/react';
import { SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import type { JsonRecord } from '../../../shared/api/json_record';
import { runExtensionTool } from '../../data/extension_operations';
import { DialogTitle } from '../../design/dialog';
import { useLeaveQuestion } from '../../design/leave_question';
import { notify } from '../../design/notify';
import { useMessages } from '../../texts/message_formatter';
import { capabilityCatalog } from '../capability_catalog';
import { headForm } from '../capability_entries';
import { useCapabilityTexts } from '../capability_texts';
import { PluginSettingsForm } from '../settings_forms/plugin_settings_form';
import { createSettingsForm } from '../settings_forms/settings_form';
import type { PluginSettingsFormSpec } from '../settings_forms/settings_form_spec';
import { getSettingsFormTexts } from '../settings_forms/settings_form_texts';
import { DetailDrawer, SaveButtons } from './detail_drawer';

/** Runs a tool of the extension; where that fails because the extension is gone, says so. */
async function runToolOf(
  { saveTool }: PluginSettingsFormSpec,
  tool: string,
  input?: JsonRecord,
): Promise<unknown> {
  try {
    // The `await` is needed: without it a rejected call would pass by the `catch` below.
    return await runExtensionTool(tool, input);
  } catch (error) {
    // The catalog in memory may still list an extension that has since gone, so it is read again
    // before the check.
    await capabilityCatalog.refresh();
    // A form with the same save tool means that the extension is still there, and the tool's own
    // error is the one to show.
    if (capabilityCatalog.state.get().forms.some((form) => form.saveTool === saveTool)) throw error;
    throw new Error(getSettingsFormTexts().extensionGone);
  }
}

interface SettingsFormDrawerProps {
  spec: PluginSettingsFormSpec;
  onClose(): void;
}

/** The settings of an extension. */
export function SettingsFormDrawer({ spec, onClose }: SettingsFormDrawerProps) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  // Made once per mounted drawer, so that typed values survive renders; a later `spec` doesn't
  // reach this form. Binding `spec` leaves a function of tool and input for the form to call.
  const [form] = useState(() => createSettingsForm(spec, runToolOf.bind(null, spec)));
  const { isSaving, saveError } = useStore(form.state);
  const { title, description } = headForm(spec);

  const { requestLeave, question } = useLeaveQuestion({
    getName: () => title,
    hasChanges: form.hasChanges,
    leave: onClose,
  });

  async function save() {
    if (!(await form.save())) return;
    // Goes past `requestLeave`, as there is nothing left to ask about after a save.
    onClose();
    notify.success(texts.settingsSaved);
  }
  return (
    <DetailDrawer
      name={title}
      onClose={requestLeave}
      header={
        <>
          <SlidersHorizontal aria-hidden className="size-icon-md shrink-0 text-muted-foreground" />
          <div className="flex min-w-none flex-col gap-micro">
            <DialogTitle className="text-base">{title}</DialogTitle>
            <p className="text-muted-foreground text-xs">{description}</p>
          </div>
        </>
      }
      footer={
        <SaveButtons
          saveLabel={t('common.save')}
          cancelLabel={t('common.cancel')}
          isSaving={isSaving}
          error={saveError}
          onSave={save}
          onCancel={onClose}
        />
      }
    >
      {question}
      <PluginSettingsForm form={form} />
    </DetailDrawer>
  );
}
