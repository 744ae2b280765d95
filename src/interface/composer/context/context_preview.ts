import { atom } from 'nanostores';
import type { ContextPreviewInput, ContextStats } from '../../../shared/api/model_records';
import { previewContextStats } from '../../data/session_operations';
import type { ModelChoiceCommand } from '../../stores/model_choice_store';
import { createReadRepeats } from '../../stores/read_repeats';

const PAUSE_MS = 300;

export interface PreviewInputs {
  text: string;
  projectId: string | null;
  sessionId: string | null;
  mode: 'solo' | 'team';
  modelChoice: ModelChoiceCommand;
  /** The screen's own numbers, in place of the preview. */
  contextStats: ContextStats | null;
}

type Limits = Pick<ContextStats, 'capacityTokens' | 'reservedOutputTokens'>;

function toRequest(inputs: PreviewInputs, projectId: string, draftRevision: number): ContextPreviewInput {
  const { text, sessionId, mode, modelChoice } = inputs;
  const pair = modelChoice.kind === 'pair' ? modelChoice : null;
  return {
    projectId,
    sessionId: sessionId?.trim() || null,
    mode,
    userPrompt: text,
    groupId: modelChoice.kind === 'group' ? modelChoice.groupId : null,
    providerName: pair?.providerName ?? null,
    modelId: pair?.modelId ?? null,
    resetModelToDefault: modelChoice.kind === 'reset' ? true : null,
    draftRevision,
  };
}

/** How full the model's context would be with the draft, as the daemon reckons a moment after the last change. */
export function createContextPreview(getInputs: () => PreviewInputs) {
  /** The figures that the ring shows. */
  const stats = atom<ContextStats | null>(null);
  let preview: ContextStats | null = null;
  /** The limits as the daemon told them when the menu was opened, which is newer than the screen's numbers. */
  let limits: Limits | null = null;
  let revision = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // The daemon may have been away.
  const repeats = createReadRepeats(stats, () => request(false));

  function show(): void {
    const { contextStats } = getInputs();
    stats.set(contextStats ? { ...contextStats, ...limits } : preview);
  }

  async function request(isForced: boolean): Promise<void> {
    const inputs = getInputs();
    if (inputs.contextStats && !isForced) {
      show();
      return;
    }
    const projectId = inputs.projectId?.trim();
    revision += 1;
    const own = revision;
    if (!projectId) {
      preview = null;
      show();
      return;
    }
    try {
      const answer = await previewContextStats(toRequest(inputs, projectId, own));
      if (own !== revision) return;
      repeats.end();
      preview = answer;
      const { capacityTokens, reservedOutputTokens } = answer;
      if (isForced) limits = { capacityTokens, reservedOutputTokens };
      show();
    } catch {
      // The ring only informs: it keeps what it shows.
      if (own === revision) repeats.noteFailure();
    }
  }

  function stop(): void {
    clearTimeout(timer);
    repeats.end();
    revision += 1;
  }

  return {
    stats,
    show,
    refresh: () => request(false),
    /** Reads the numbers at once, also beside the screen's own. */
    readNow: () => request(true),

    /** The draft, the conversation or the model has changed. */
    schedule(): void {
      stop();
      if (limits) {
        limits = null;
        show();
      }
      timer = setTimeout(() => request(false), PAUSE_MS);
    },

    stop,
  };
}

export type ContextPreview = ReturnType<typeof createContextPreview>;
