/*
 * Builds the object behind the input area: it joins the draft, arriving files, menus, voice input
 * and context usage, and turns keys and commands into calls on the screen. The parts read the
 * screen's properties through one variable that setHost replaces, so a callback is looked up when
 * it is used. Sending goes through the files object first; the step handed to it then picks
 * steering, queueing or submitting from the conditions of that moment. The connect method makes
 * the menus and the preview follow the draft, until the function it returns is called.
 */
import { atom } from 'nanostores';
import { DEFAULT_PROJECT_ID } from '../../shared/api/project_records';
import { getSpaceCapabilities } from '../data/capability_operations';
import { listProjectFiles } from '../data/resource_operations';
import { notify } from '../design/notify';
import { getCachedCapabilities } from '../stores/space_catalog_cache';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';
import { createArrivingFiles } from './attachments/arriving_files';
import type { AddedParts, ChatComposerProps } from './chat_composer_props';
import { getComposerTexts } from './composer_texts';
import { createContextActions } from './context/context_actions';
import { createContextPreview } from './context/context_preview';
import type { DraftEditor, InsertionPoint } from './draft/draft_editor';
import { composerDraftText } from './draft/draft_parts';
import { createComposerMenus } from './menus/composer_menus';
import { listCommands, type SlashCommand } from './menus/slash_commands';
import { appendWord, textBeforeCommand } from './menus/triggers';
import { findModelProblem } from './sending/model_availability';
import { findSendAction, type InFlightMode, type SendConditions } from './sending/send_rule';
import { createVoiceInput } from './voice/voice_input';
import { startVoiceRecording } from './voice/voice_recorder';

export interface PressedKey {
  key: string;
  shiftKey: boolean;
  altKey: boolean;
}

/**
 * Read anew for each use, so skills follow a change of the active space.
 */
const currentSpaceId = () => workspaceStore.getActiveSpaceId() || LOCAL_SPACE_ID;

/**
 * The fallback is a new object each time, so compare choices by content and not by identity.
 */
export const modelChoiceOf = ({ modelChoice }: ChatComposerProps) =>
  modelChoice ?? { kind: 'inherit' as const };

/**
 * What a screen can do is told by the callbacks it gives. With onSubmit alone and no flags,
 * canSend and isConnected are true, while canQueue, hasSteer, hasQueue and hasStop are false.
 */
export function sendConditionsOf(host: ChatComposerProps, inFlightMode: InFlightMode): SendConditions {
  const { canSend = true, canQueue = false, isConnected = true } = host;
  return {
    isStreaming: host.isStreaming ?? false,
    canSend,
    canQueue,
    isConnected,
    allowInFlightSubmit: host.allowInFlightSubmit ?? false,
    hasSteer: !!host.onSteer,
    hasQueue: !!host.onQueue,
    hasStop: !!host.onStop,
    isModelMissing: modelProblemOf(host) !== null,
    inFlightMode,
  };
}

/**
 * Null primaries mean that the models aren't loaded yet, which differs from an empty list, so null
 * is passed on as it is.
 */
export const modelProblemOf = (host: ChatComposerProps) =>
  findModelProblem({
    modelChoice: modelChoiceOf(host),
    primaries: host.primaries ?? null,
    defaultPrimary: host.defaultPrimary ?? null,
    availableProviders: host.availableProviders ?? [],
    isConnected: host.isConnected ?? true,
  });

/** A tab may take the composer off the page and bring another one back while a message waits. */
const filesByDraft = new WeakMap<DraftEditor, ReturnType<typeof createArrivingFiles>>();

/**
 * One composer, for as long as it is on the page. It sends nothing itself: it asks its screen to submit, steer, queue
 * or stop.
 */
export function createComposer(firstHost: ChatComposerProps) {
  // Helpers get functions that read this variable, never its value, or they would go on using the
  // properties of the first render.
  let host = firstHost;
  const inFlightMode = atom<InFlightMode>('steer');

  // Taken once: setHost replaces the properties but neither the draft nor the files that belong to
  // it.
  const { draft } = firstHost;
  const files = filesByDraft.get(draft) ?? createArrivingFiles();
  filesByDraft.set(draft, files);
  const getText = () => composerDraftText(draft.draft.get());

  const preview = createContextPreview(() => ({
    text: getText(),
    projectId: host.projectId ?? null,
    sessionId: host.sessionId ?? null,
    mode: host.mode ?? 'solo',
    modelChoice: modelChoiceOf(host),
    contextStats: host.contextStats?.(draft.draft.get()) ?? null,
  }));
  const context = createContextActions(
    () => host,
    () => preview.refresh(),
  );

  const menus = createComposerMenus({
    getText,
    // Leave the subscriptions in connect to react to the new text; this only writes it.
    setText: (text) => draft.setText(text, true),
    getCommands: () =>
      listCommands(
        {
          hasSession: !!host.sessionId,
          canSetYolo: !!host.onYoloChange,
          isYoloOn: host.yoloModeEnabled ?? false,
          canQueue: !!host.onQueue,
        },
        getComposerTexts(),
      ),
    runCommand,
    getProjectFiles: () => host.projectFiles ?? [],
    searchFiles: (query) => listProjectFiles({ projectId: host.projectId || DEFAULT_PROJECT_ID, query }),
    // The answer tells the menu whether the screen has taken the reference.
    addFileReference(path) {
      host.onAddFileReference?.(path);
      return !!host.onAddFileReference;
    },
    getKnownSkills: () => getCachedCapabilities(currentSpaceId())?.skills,
    loadSkills: async () =>
      (await getSpaceCapabilities({ spaceId: currentSpaceId() })).snapshot?.skills ?? [],
    // Wrapped in a function because submit is a constant defined further down; naming it directly
    // here would throw while the composer is being created.
    pressEnter: () => submit(),
  });

  // The place in the draft is reserved when this function is called, before the words are known.
  // Until expect is called, tellArrival does nothing and answers false, so take then shows no
  // notice. The words go in before their arrival is told, so whatever waits for them finds them in
  // the text. An empty result passes null instead of a change and reports that nothing came.
  const voice = createVoiceInput(startVoiceRecording, () => {
    const place = draft.changeTextLater();
    let tellArrival = (_isThere: boolean) => false;
    return {
      expect() {
        tellArrival = files.expectWords(place);
      },
      take(said) {
        place.change(said ? (text) => appendWord(text.trimEnd(), said) : null);
        if (tellArrival(said !== '')) notify.info(getComposerTexts().messageKept);
      },
    };
  });

  /** The user goes on with a text that stood elsewhere. */
  function takeText(text: string): void {
    // A draft of "Hi  " and a taken text "there" give two lines, "Hi" and "there". A draft of
    // nothing but blanks is replaced, without an empty line before the text.
    const before = getText().trimEnd();
    draft.setText(before ? `${before}\n${text}` : text, true);
  }

  function runCommand({ id }: SlashCommand): void {
    // Only the text before the command is kept. The file and skill commands put a trigger sign in
    // its place, so the user can go on with a mention.
    const before = textBeforeCommand(getText());
    if (id === 'file' || id === 'skill') {
      draft.setText(appendWord(before, id === 'file' ? '@' : '#'), true);
      return;
    }
    // The command leaves the draft before it takes effect. An id without a branch of its own below
    // becomes the mode for messages sent during a running turn, so a new command needs its own
    // branch.
    draft.setText(before.trimEnd(), true);
    // Nothing brings a cleared conversation back.
    if (id === 'clear') context.change({ isConfirmingClear: true });
    else if (id === 'compact') context.change({ isCompactOpen: true });
    else if (id === 'yolo') host.onYoloChange?.(!host.yoloModeEnabled);
    else inFlightMode.set(id);
  }

  // The step may run later than the key press, so it reads the properties and the mode when it
  // runs. An action other than the three handled here calls nothing.
  const submit = () =>
    files.send(() => {
      const action = findSendAction(sendConditionsOf(host, inFlightMode.get()));
      if (action === 'queue') host.onQueue?.();
      else if (action === 'steer') host.onSteer?.();
      else if (action === 'submit') host.onSubmit();
    });

  /** Puts in what the screen makes of files, at the place that the caret has now. */
  function addFiles(
    upload: (point: InsertionPoint) => AddedParts | Promise<AddedParts>,
    count?: number,
  ): void {
    // Taken before the upload starts, so the screen's part index and the place where the parts go
    // in come from the same caret, even if the user moves on meanwhile.
    const point = draft.insertionPoint();
    files.add(point, upload(point), count);
  }

  return {
    draft,
    inFlightMode,
    menus,
    preview,
    context,
    voice,
    arrival: files.arrival,
    submit,
    takeText,

    /** The screen's properties as they are now; its callbacks are always the latest ones. */
    host: () => host,
    // The component calls this after every render, so it must stay cheap. The properties are
    // replaced before the files learn the session.
    setHost(next: ChatComposerProps): void {
      host = next;
      if (files.show(next.sessionId)) notify.info(getComposerTexts().messageKept);
    },

    connect(): () => void {
      // Any change of the text updates the menus and the preview; typing also tells the menus that
      // the user is writing and makes the same keep call as Escape. The last entry, voice.leave,
      // isn't a subscription: it runs only on disconnecting. The files are not stopped there,
      // because they outlive the composer with their draft.
      const removals = [
        draft.draft.subscribe(() => {
          menus.followText(getText(), false);
          preview.schedule();
        }),
        draft.typing.listen(() => {
          menus.followText(getText(), true);
          files.keep();
        }),
        voice.leave,
      ];
      return () => {
        for (const remove of removals) remove();
        menus.stop();
        preview.stop();
      };
    },

    /** Answers whether the key is used up. The fields have taken those that edit attachments. */
    pressKey({ key, shiftKey, altKey }: PressedKey): boolean {
      // The order decides what Escape does: an open menu gets it first, then a message that waits,
      // and only then is a running turn stopped. One press does one of these.
      if (menus.pressKey(key)) return true;
      if (key === 'Escape' && files.keep()) return true;
      if (key === 'Escape' && host.isStreaming && host.onStop) {
        host.onStop();
        return true;
      }
      // Shift with Enter is handed back to the field, as is Escape when nothing above wanted it.
      if (key !== 'Enter' || shiftKey) return false;
      // Alt with Enter queues directly, past the send rule and the chosen mode. If the screen
      // can't queue at that moment nothing is sent, yet the key counts as used up.
      if (!altKey) submit();
      else
        files.send(() => {
          if (host.canQueue) host.onQueue?.();
        });
      return true;
    },

    // With project files at hand the command menu opens instead of a file choice; an empty list
    // counts as none.
    attachFiles(): void {
      if (host.projectFiles?.length) {
        menus.openCommands();
        draft.focus();
        return;
      }
      // Taken before the choice opens, so the files go to where the caret was. Their number isn't
      // known yet, so the screen reports it through expectFiles.
      const point = draft.insertionPoint();
      files.choose(point, (expectFiles) => host.onAttachFiles?.(point.partIndex, expectFiles));
    },
    // Here the number of files is known at once and is passed along with the upload.
    pasteFiles: (pasted: File[]) =>
      addFiles(({ partIndex }) => host.onPasteImages?.(pasted, partIndex), pasted.length),
    dropFiles: (dropped: File[]) =>
      addFiles(({ partIndex }) => host.onFilesDrop?.(dropped, partIndex), dropped.length),
  };
}

export type Composer = ReturnType<typeof createComposer>;
