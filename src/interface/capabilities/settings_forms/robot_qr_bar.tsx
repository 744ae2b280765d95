/*
 * Draws the bar for adding a robot by a scan, and below it the panel with the code while there is
 * one. The bar creates one createRobotQr() controller per mount, and both components read its
 * store, so a click on the button only calls qr.start() and the new state does the redrawing. Once
 * the robot is authorized, onAdded has the settings form fetch the new entry and then shows a
 * notice.
 */
import { useStore } from '@nanostores/react';
import { ExternalLink, QrCode } from 'lucide-react';
import { useEffect, useState } from 'react';
import { openExternal } from '../../data/clipboard_operations';
import { runExtensionTool } from '../../data/extension_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { toastError } from '../../design/notify';
import { createRobotQr, type RobotQr, type RobotQrCode } from './robot_qr';
import type { SettingsFormController } from './settings_form';
import { useSettingsFormTexts } from './settings_form_texts';

interface CodePanelProps {
  code: RobotQrCode;
  qr: RobotQr;
}

function CodePanel({ code, qr }: CodePanelProps) {
  const texts = useSettingsFormTexts();
  // Null while no scan is waited for, for example when a new code is being made and the old one
  // still shows; the badge then says the code is ready instead of counting.
  const { secondsLeft } = useStore(qr.state);
  const { image, address, pairCode } = code;
  return (
    <div data-testid="plugin-settings-feishu-qr-panel" className="flex flex-wrap items-start gap-panel">
      <img
        data-testid="plugin-settings-feishu-qr-image"
        src={image}
        alt={texts.codeAlt}
        className="size-qr-code shrink-0 rounded-md bg-white p-card-pad-sm"
      />
      <div className="flex min-w-preset flex-1 flex-col items-start gap-item-gap">
        <div className="flex flex-wrap gap-control-tight">
          <Badge variant="info" size="2xs" testid="plugin-settings-feishu-qr-polling">
            {secondsLeft === null ? texts.codeReady : texts.waiting(secondsLeft)}
          </Badge>
          {pairCode && (
            <Badge variant="outline" size="2xs" className="select-text font-mono">
              {texts.pairCode(pairCode)}
            </Badge>
          )}
        </div>
        <p className="text-muted-foreground text-xs">{texts.scanSteps}</p>
        <div className="flex flex-wrap gap-item-gap">
          {address && (
            <Button
              variant="outline"
              size="xs"
              testid="plugin-settings-feishu-qr-open-link"
              onClick={() => openExternal(address).catch(toastError)}
            >
              <ExternalLink aria-hidden />
              {texts.openInBrowser}
            </Button>
          )}
          <Button variant="ghost" size="xs" onClick={qr.cancel}>
            {texts.hideCode}
          </Button>
        </div>
      </div>
    </div>
  );
}

/** Adds a Feishu robot without typing credentials. */
export function RobotQrBar({ form }: { form: SettingsFormController }) {
  const texts = useSettingsFormTexts();
  // The initializer runs for the first render only, so the timers and the state live in one
  // controller however often the countdown redraws the bar.
  const [qr] = useState(() =>
    createRobotQr({
      runTool: runExtensionTool,
      async onAdded() {
        // The notice has to come second: without unsaved edits takeAdded() runs load(), which sets
        // notice to null.
        await form.takeAdded();
        form.tell(texts.scanned);
      },
    }),
  );
  // Cancelling as the cleanup stops both timers on unmount; otherwise polling would go on for a
  // bar that is gone.
  useEffect(() => qr.cancel, [qr]);
  const { code, isGenerating, error } = useStore(qr.state);
  // The old code remains while another is made, since start() doesn't clear it; during that time
  // makingCode replaces this label and the button is disabled.
  const buttonLabel = code ? texts.scanAgain : texts.scan;
  return (
    <div
      data-testid="plugin-settings-feishu-qr-bar"
      className="flex flex-col gap-card-gap rounded-lg border border-border-subtle bg-muted/subtle p-card-compact"
    >
      <div className="flex flex-wrap items-center justify-between gap-item-gap">
        <div className="flex min-w-preset flex-1 flex-col gap-micro">
          <h4 className="font-semibold text-sm">{texts.scanTitle}</h4>
          <p className="text-muted-foreground text-xs">{texts.scanHint}</p>
        </div>
        <Button
          size="sm"
          testid="plugin-settings-feishu-qr-btn"
          disabled={isGenerating}
          onClick={() => qr.start()}
        >
          <QrCode aria-hidden />
          {isGenerating ? texts.makingCode : buttonLabel}
        </Button>
      </div>
      {code && <CodePanel code={code} qr={qr} />}
      {error && (
        <p
          role="alert"
          data-testid="plugin-settings-feishu-qr-error"
          className="select-text text-destructive-text text-xs"
        >
          {error}
        </p>
      )}
    </div>
  );
}
