/*
 * Runs the pairing by QR code: asks an extension tool for a code, publishes it in a store, then
 * polls a second tool until the robot is authorized, refused or out of time. start() leads into
 * wait(), whose poll() sets the timer for its own next round, while an interval keeps secondsLeft
 * up to date. Ending a wait goes through stopWaiting(), which clears both timers and starts a new
 * run, so that isCurrent() turns false for answers still under way. Callers follow the state and
 * call cancel() when they go away.
 */
import { atom, readonlyType } from 'nanostores';
import { isRecord, type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { getSettingsFormTexts } from './settings_form_texts';

const BEGIN_TOOL = '@dravent.feishu:robots.qr_begin';
const POLL_TOOL = '@dravent.feishu:robots.qr_poll';
/**
 * Added to the pause before the next poll alone; interval itself stays, so 2 s becomes 7 s once
 * and then 2 s again.
 */
const SLOW_DOWN_SECONDS = 5;

export interface RobotQrCode {
  /** The picture, as a data address. */
  image: string;
  /** The same for a browser; may be empty. */
  address: string;
  pairCode: string;
}

interface RobotQrState {
  code: RobotQrCode | null;
  isGenerating: boolean;
  /** While the scan is waited for. */
  secondsLeft: number | null;
  error: string | null;
}

interface RobotQrSurroundings {
  runTool(tool: string, input: JsonRecord): Promise<unknown>;
  /** The extension has stored the new robot, of which its answer tells. */
  onAdded(answer: JsonRecord): unknown;
}

/** The robot that is to be added. */
interface RobotQrInput {
  domain: string;
  name?: string;
}

/** A tool's answer, without the record that some put around it. */
export const answerOf = (output: unknown): JsonRecord => {
  const answer = recordOf(output);
  return isRecord(answer.data) ? answer.data : answer;
};

/**
 * Missing, zero or unreadable values give the usual number, and the least one bounds the rest:
 * with (5, 2), 0 gives 5 and 1 gives 2.
 */
const secondsOf = (value: unknown, usual: number, least: number): number =>
  Math.max(least, Number(value) || usual);

/** Adds a Feishu robot by a scan with the phone: the extension registers it, this waits for it. */
export function createRobotQr({ runTool, onAdded }: RobotQrSurroundings) {
  const state = atom<RobotQrState>({ code: null, isGenerating: false, secondsLeft: null, error: null });
  const change = changerOf(state);
  const startRun = createRuns();
  let pollTimer: ReturnType<typeof setTimeout> | undefined;
  let countdown: ReturnType<typeof setInterval> | undefined;

  function stopWaiting(changes: Partial<RobotQrState> = {}): void {
    startRun(); // Late answers concern nobody any more.
    clearTimeout(pollTimer);
    clearInterval(countdown);
    change({ isGenerating: false, secondsLeft: null, ...changes });
  }

  function wait(input: RobotQrInput, answer: JsonRecord, isCurrent: () => boolean): void {
    const texts = getSettingsFormTexts();
    const deviceCode = textOf(answer, 'deviceCode');
    const domain = textOf(answer, 'domain') || input.domain;
    const interval = secondsOf(answer.interval, 5, 2);
    const expiresAt = Date.now() + secondsOf(answer.expireIn, 300, 30) * 1000;

    const showRemaining = () =>
      change({ secondsLeft: Math.max(0, Math.ceil((expiresAt - Date.now()) / 1000)) });
    const pollAfter = (seconds: number) => {
      pollTimer = setTimeout(poll, seconds * 1000);
    };
    async function poll(): Promise<void> {
      let result: JsonRecord;
      // Expiry is looked at before each poll, not by the countdown: with 40 s and a 2 s interval
      // the poll at 40 s still runs, and the one due at 42 s ends the wait.
      if (Date.now() > expiresAt) return stopWaiting({ error: texts.codeExpired });
      try {
        result = answerOf(await runTool(POLL_TOOL, { ...input, deviceCode, domain }));
        // The run may have been cancelled during the await; going on would set a new timer.
        if (!isCurrent()) return;
        if (result.status === 'failed') {
          return stopWaiting({ error: textOf(result, 'error') || texts.scanRefused });
        }
        if (result.status !== 'authorized') {
          return pollAfter(result.slowDown === true ? interval + SLOW_DOWN_SECONDS : interval);
        }
        stopWaiting({ code: null });
      } catch (error) {
        if (isCurrent()) stopWaiting({ error: formatErrorMessage(error, texts.pollFailed) });
        return;
      }
      // Outside the try, so an error from onAdded isn't reported as a failed poll; by now the
      // timers are gone and the code is hidden.
      await onAdded(result);
    }
    showRemaining();
    countdown = setInterval(showRemaining, 1000);
    pollAfter(interval);
  }

  return {
    state: readonlyType(state),

    async start(input: RobotQrInput = { domain: 'feishu' }): Promise<void> {
      stopWaiting({ isGenerating: true, error: null });
      // Has to follow stopWaiting(), which starts a run itself and would make this one outdated.
      const isCurrent = startRun();
      const texts = getSettingsFormTexts();
      try {
        const answer = answerOf(await runTool(BEGIN_TOOL, { ...input }));
        if (!isCurrent()) return;
        const image = textOf(answer, 'qrDataUrl');
        // The throw lands in the catch below, which shows it as the error; no polling begins
        // without a device code and an embedded picture.
        if (textOf(answer, 'deviceCode') === '' || !image.startsWith('data:image/')) {
          throw new Error(texts.noCode);
        }
        const address = textOf(answer, 'verificationUriComplete', 'verificationUri');
        change({ code: { image, address, pairCode: textOf(answer, 'userCode') }, isGenerating: false });
        wait(input, answer, isCurrent);
      } catch (error) {
        if (isCurrent()) stopWaiting({ error: formatErrorMessage(error, texts.codeFailed) });
      }
    },

    cancel: () => stopWaiting({ code: null, error: null }),
  };
}

export type RobotQr = ReturnType<typeof createRobotQr>;
