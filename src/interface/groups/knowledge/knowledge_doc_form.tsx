/*
 * Edits one knowledge document, or a new one when there is none, and hands the finished input to
 * its owner to save. The form holds the typed fields together with the document they started from,
 * its base; comparing the two tells whether there is anything to save, and comparing the base with
 * the current document tells whether someone else saved in between. Each change goes into the
 * form's state and also out through onType, so that findDraft can give it back when the form
 * begins anew. Saving, deleting, archiving and reloading are left to callbacks, whose progress
 * returns as busyAction, error and notice.
 */
import { Archive, ArchiveRestore, History, LoaderCircle, Save, Sparkles, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { TeamKnowledgeDoc } from '../../../shared/api/team_knowledge_records';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { Card } from '../../design/card';
import { ChoiceButtons } from '../../design/choice_buttons';
import { handFocusTo } from '../../design/focus_handover';
import { RequiredStar } from '../../design/form_field';
import { Input } from '../../design/input';
import { ErrorLine, SavedMark, StayingMessages } from '../../design/message_lines';
import { isRepeatedClick } from '../../design/repeated_click';
import { useEscape } from '../../design/use_escape';
import {
  buildSaveInput,
  findMissingField,
  followRenamedPost,
  hasChanges,
  type KnowledgeDocSaveInput,
  type KnowledgeDraft,
  type KnowledgeFields,
  needsTrigger,
  parseTags,
  type RequiredField,
  readKnowledgeFields,
  usualLoadMode,
} from './knowledge_form';
import type { KnowledgeAction } from './knowledge_store';
import { useKnowledgeTexts } from './knowledge_texts';
import { KNOWLEDGE_KINDS, LOAD_MODES, originText } from './knowledge_words';

/**
 * The owner holds the document, the drafts and the running action; the form reports what the user
 * wants and shows what comes back. The callbacks return nothing, so success or failure is seen
 * only through later props.
 */
interface KnowledgeDocFormProps {
  /** Null for a new document. */
  doc: TeamKnowledgeDoc | null;
  /** With another one the form shows the document anew, whatever is typed there. */
  revision: number;
  versionsCount: number;
  /**
   * Null while nothing runs. Any other value disables saving, deleting and the status button;
   * "save" and "delete" also change the text of their own button.
   */
  busyAction: KnowledgeAction | null;
  error: string;
  /**
   * A conflict the owner knows of. The form adds those it finds itself by comparing versions, and
   * while either holds, the banner takes the place of the error line.
   */
  hasConflict: boolean;
  notice: string;
  isHistoryOpen: boolean;
  /**
   * An undefined id asks for the draft of the new document. A draft that is found wins over the
   * stored text when the form begins.
   */
  findDraft(docId: string | undefined): KnowledgeDraft | undefined;
  /** Told of everything that is typed. */
  onType(docId: string | undefined, draft: KnowledgeDraft): void;
  /**
   * Called only when no required field is missing.
   */
  onSave(input: KnowledgeDocSaveInput): void;
  /**
   * The form changes nothing itself here. To drop what is typed, the owner has to raise the
   * revision and no longer return the old draft, because the form asks findDraft again when it
   * begins anew.
   */
  onReloadLatest(): void;
  onToggleHistory(): void;
  onToggleStatus(): void;
  /**
   * Called only after the second, confirming button, so the owner need not ask again.
   */
  onDelete(): void;
  onCancelCreate(): void;
  onOpenGoal(goalId: string): void;
}

function DocBadges({ doc }: { doc: TeamKnowledgeDoc }) {
  const texts = useKnowledgeTexts();
  // Any status other than active is shown as archived.
  const isActive = doc.status === 'active';
  const isDistilled = doc.lastOrigin === 'auto_distilled';
  return (
    <>
      <Badge variant="outline" size="2xs" testid="knowledge-editor-version">
        v{doc.currentVersion}
      </Badge>
      <Badge variant={isActive ? 'success' : 'secondary'} size="2xs" testid="knowledge-editor-status">
        {isActive ? texts.active : texts.archived}
      </Badge>
      <Badge variant={isDistilled ? 'info' : 'secondary'} size="2xs" testid="knowledge-editor-origin">
        {isDistilled && <Sparkles aria-hidden className="size-icon-2xs" />}
        {originText(doc.lastOrigin, texts)}
      </Badge>
      <span data-testid="knowledge-editor-hits" className="text-2xs text-muted-foreground">
        {texts.hits(doc.hitCount ?? 0)}
      </span>
    </>
  );
}

/**
 * Deleting takes two steps: the first button gives way to a confirming one and a cancel button,
 * which takes the focus. Both ignore repeated clicks, since the second half of a double click on
 * the first button could land on them. The caller keys this by document and revision, so a pending
 * confirmation never carries over to another document.
 */
function DocActions({ doc, ...props }: KnowledgeDocFormProps & { doc: TeamKnowledgeDoc }) {
  const texts = useKnowledgeTexts();
  const [isConfirming, setConfirming] = useState(false);
  const { busyAction, isHistoryOpen } = props;
  const isBusy = busyAction !== null;
  // Cancelling removes the button that has the focus, so the focus is handed to the delete button,
  // which takes its place again. Otherwise keyboard users would lose their position.
  const keep = () => {
    setConfirming(false);
    handFocusTo('knowledge-delete-btn');
  };
  // Escape cancels only while the question is open and nothing runs; once deletion has begun there
  // is nothing left to call off.
  useEscape(isConfirming && !isBusy, keep);
  const isActive = doc.status === 'active';
  // The icon stands for what the click will do, not for the present status: an active document
  // shows the archive icon.
  const StatusIcon = isActive ? Archive : ArchiveRestore;
  return (
    <>
      <Button
        variant={isHistoryOpen ? 'secondary' : 'ghost'}
        size="sm"
        className={isHistoryOpen ? undefined : 'border border-transparent'}
        testid="knowledge-history-toggle"
        aria-pressed={isHistoryOpen}
        onClick={props.onToggleHistory}
      >
        <History aria-hidden />
        {texts.history(props.versionsCount)}
      </Button>
      <Button
        variant="ghost"
        size="sm"
        testid="knowledge-status-toggle"
        disabled={isBusy}
        onClick={props.onToggleStatus}
      >
        <StatusIcon aria-hidden />
        {isActive ? texts.archive : texts.restore}
      </Button>
      {isConfirming ? (
        <>
          <Button
            variant="destructive"
            size="sm"
            testid="knowledge-delete-confirm"
            disabled={isBusy}
            onClick={(event) => isRepeatedClick(event) || props.onDelete()}
          >
            {busyAction === 'delete' ? texts.removing : texts.confirmRemove}
          </Button>
          <Button
            variant="outline"
            size="sm"
            autoFocus
            disabled={isBusy}
            onClick={(event) => isRepeatedClick(event) || keep()}
          >
            {texts.cancel}
          </Button>
        </>
      ) : (
        <Button
          variant="destructive-ghost"
          size="sm"
          testid="knowledge-delete-btn"
          disabled={isBusy}
          onClick={() => setConfirming(true)}
        >
          <Trash2 aria-hidden />
          {texts.remove}
        </Button>
      )}
    </>
  );
}

interface FieldProps {
  label: string;
  /**
   * Only draws the star. The control inside has to set aria-required itself.
   */
  isRequired?: boolean;
  /** Why the document can't be saved with the field as it is. */
  problem?: string;
  children: ReactNode;
}

/**
 * The label element wraps its control, so a click on the text focuses it without matching ids. The
 * problem is an alert, so screen readers announce it when it appears. Groups of choice buttons are
 * not wrapped in this, as a label belongs to a single control.
 */
function Field({ label, isRequired = false, problem, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the caller gives it
    <label className="flex min-w-none flex-col gap-item-gap-sm">
      <span className="font-medium text-xs">
        {label}
        {isRequired && <RequiredStar />}
      </span>
      {children}
      {problem && (
        <span role="alert" data-testid="knowledge-editor-error" className="text-destructive-text text-xs">
          {problem}
        </span>
      )}
    </label>
  );
}

interface FieldsProps {
  /**
   * One field at a time, as found by the last attempt to save; null before that and once the field
   * is put right.
   */
  missing: RequiredField | null;
  fields: KnowledgeFields;
  isNew: boolean;
  onChange(changes: Partial<KnowledgeFields>): void;
}

/**
 * Holds no text of its own: every control shows the fields it is given and reports just its
 * change, which the form merges. The name attributes of title, trigger and content must equal the
 * keys of the required fields, because the form looks up the control to focus by name. The caller
 * keys this by document id, so whether a mode was chosen is forgotten when another document is
 * shown.
 */
function Fields({ missing, fields, isNew, onChange }: FieldsProps) {
  const texts = useKnowledgeTexts();
  const problemOf = (field: RequiredField) => (missing === field ? texts.errors[field] : undefined);
  // Until the user has chosen how it is read, that follows the kind.
  const [hasChosenMode, setChosenMode] = useState(false);
  // Parsed again on every render to preview the tags as badges, while the field keeps the text
  // exactly as typed.
  const tags = parseTags(fields.tags);
  return (
    <>
      <Field label={texts.title} isRequired problem={problemOf('title')}>
        <Input
          name="title"
          aria-required
          aria-invalid={missing === 'title'}
          testid="knowledge-title-input"
          autoFocus={isNew}
          maxLength={120}
          autoComplete="off"
          placeholder={texts.titlePlaceholder}
          value={fields.title}
          onValueChange={(title) => onChange({ title })}
        />
      </Field>
      <div className="flex flex-wrap gap-x-section gap-y-panel">
        <div className="flex flex-col gap-item-gap-sm">
          <span className="font-medium text-xs">{texts.kind}</span>
          <ChoiceButtons
            label={texts.kind}
            choices={KNOWLEDGE_KINDS.map((key) => ({
              key,
              text: texts.kinds[key],
              testId: `knowledge-kind-${key}`,
            }))}
            chosen={fields.kind}
            onChoose={(kind) =>
              onChange({ kind, ...(isNew && !hasChosenMode && { loadMode: usualLoadMode(kind) }) })
            }
          />
        </div>
        <div className="flex flex-col gap-item-gap-sm">
          <span className="font-medium text-xs">{texts.loadMode}</span>
          <ChoiceButtons
            label={texts.loadMode}
            choices={LOAD_MODES.map((key) => ({
              key,
              text: texts.loadModes[key],
              testId: `knowledge-loadmode-${key}`,
            }))}
            chosen={fields.loadMode}
            onChoose={(loadMode) => {
              // From now on a change of kind no longer touches the mode. Before that, in a new
              // document, choosing a kind sends kind and mode in one change; for an existing
              // document the mode is left alone, since spreading false adds nothing.
              setChosenMode(true);
              onChange({ loadMode });
            }}
          />
        </div>
        <p className="w-full text-muted-foreground text-xs">{texts.loadHints[fields.loadMode]}</p>
      </div>
      <Field label={texts.trigger} isRequired={needsTrigger(fields)} problem={problemOf('trigger')}>
        <Input
          name="trigger"
          aria-required={needsTrigger(fields)}
          aria-invalid={missing === 'trigger'}
          testid="knowledge-trigger-input"
          maxLength={300}
          autoComplete="off"
          placeholder={texts.triggerPlaceholder}
          value={fields.trigger}
          onValueChange={(trigger) => onChange({ trigger })}
        />
      </Field>
      <div className="grid @xl:grid-cols-2 gap-panel">
        <Field label={texts.role}>
          <Input
            testid="knowledge-role-input"
            autoComplete="off"
            placeholder={texts.rolePlaceholder}
            value={fields.role}
            onValueChange={(role) => onChange({ role })}
          />
        </Field>
        <div className="flex min-w-none flex-col gap-item-gap-sm">
          <Field label={texts.tags}>
            <Input
              testid="knowledge-tags-input"
              autoComplete="off"
              placeholder={texts.tagsPlaceholder}
              value={fields.tags}
              onValueChange={(text) => onChange({ tags: text })}
            />
          </Field>
          {tags.length > 0 && (
            <span className="flex flex-wrap gap-stack">
              {tags.map((tag) => (
                <Badge key={tag} variant="secondary" size="2xs">
                  #{tag}
                </Badge>
              ))}
            </span>
          )}
        </div>
      </div>
      <Field label={texts.content} isRequired problem={problemOf('content')}>
        <LongTextarea
          aria-label={texts.content}
          rows={14}
          name="content"
          aria-required
          aria-invalid={missing === 'content'}
          testid="knowledge-content-textarea"
          className="field-sizing-fixed resize-y font-mono text-xs leading-relaxed"
          placeholder={texts.contentPlaceholder}
          spellCheck={false}
          value={fields.content}
          onValueChange={(content) => onChange({ content })}
        />
      </Field>
      <Field label={texts.summary}>
        <Input
          testid="knowledge-change-summary"
          autoComplete="off"
          placeholder={texts.summaryPlaceholders[isNew ? 'create' : 'edit']}
          value={fields.changeSummary}
          onValueChange={(changeSummary) => onChange({ changeSummary })}
        />
      </Field>
    </>
  );
}

/** Writes a document, or a new version of one. */
export function KnowledgeDocForm(props: KnowledgeDocFormProps) {
  const { doc, revision, busyAction, notice, onSave } = props;
  const texts = useKnowledgeTexts();
  // Takes the draft kept by the owner if there is one, with the base it was typed against, so a
  // conflict is still noticed after the form was closed and opened again. Otherwise the fields are
  // read from the document.
  const begin = () => ({
    revision,
    ...(props.findDraft(doc?.docId) ?? { base: doc, fields: readKnowledgeFields(doc) }),
  });
  // The function itself is passed, so React calls it for the first render only and doesn't look up
  // the draft on each one.
  const [form, setForm] = useState(begin);
  const [missing, setMissing] = useState<RequiredField | null>(null);
  const { base, fields } = form;
  // A new document has no base and always counts as changed, so its save button is enabled from
  // the start and a missing field is pointed out on submit.
  const isChanged = base === null || hasChanges(fields, base);
  // Has to return the same form object when there is nothing to follow. The check below compares
  // identity, and a fresh object each time would make the form render without end.
  const followed = followRenamedPost(form, doc);

  // A document that changes behind the user's back doesn't take away what is typed.
  if (revision !== form.revision) {
    // State is set during rendering, which makes React render again at once before showing stale
    // fields. Each branch must make its own condition false: this one stores the current revision,
    // the next one makes the current document the base.
    setForm(begin());
    setMissing(null);
  } else if (doc !== base && !isChanged) {
    // Nothing is typed, so the form simply moves to the newer document. With typed changes this is
    // skipped, the old base stays and the version check below reports the conflict.
    setForm({ revision, base: doc, fields: readKnowledgeFields(doc) });
    setMissing(null);
  } else if (followed !== form) setForm({ revision, ...followed });
  // With text typed on version 3 and the document now at version 4, the versions differ and the
  // banner appears. The same holds if the document is gone, as undefined differs from any version
  // number.
  const isOvertaken = isChanged && base !== null && doc?.currentVersion !== base.currentVersion;
  const hasConflict = props.hasConflict || isOvertaken;

  const isSaving = busyAction === 'save';
  const SaveIcon = isSaving ? LoaderCircle : Save;
  const saveText = doc ? texts.saveVersion : texts.saveNew;
  return (
    <form
      data-testid="knowledge-doc-editor"
      className="@container flex min-w-none flex-1 flex-col gap-panel"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        const found = findMissingField(fields);
        // Set even when nothing is missing, so an earlier message disappears as saving begins.
        setMissing(found);
        // The base goes along with the fields and not the current document, so the input is built
        // against the version the user really started from.
        if (!found) onSave(buildSaveInput(fields, base));
        else event.currentTarget.querySelector<HTMLElement>(`[name="${found}"]`)?.focus();
      }}
    >
      {/* The button that saves stays in sight however long the document is, unless a low window needs the room. */}
      <header className="-top-panel [@media(height>=450px)]:sticky z-10 -my-item-gap flex flex-wrap items-center gap-x-panel gap-y-item-gap bg-background py-item-gap">
        <div className="flex min-w-preset flex-1 flex-wrap items-center gap-item-gap">
          <h2 className="min-w-none truncate font-semibold text-base">
            {doc ? doc.title || texts.editTitle : texts.newTitle}
          </h2>
          {doc && <DocBadges doc={doc} />}
        </div>
        <div className="ml-auto flex flex-wrap items-center gap-stack">
          {doc ? (
            <DocActions key={`${doc.docId}-${revision}`} {...props} doc={doc} />
          ) : (
            <Button
              variant="outline"
              size="sm"
              testid="knowledge-cancel-create"
              disabled={isSaving}
              onClick={props.onCancelCreate}
            >
              {texts.cancel}
            </Button>
          )}
          <Button
            type="submit"
            size="sm"
            testid="knowledge-save-btn"
            disabled={busyAction !== null || !isChanged}
          >
            <SaveIcon aria-hidden className={isSaving ? 'animate-spin' : undefined} />
            {isSaving ? texts.saving : saveText}
          </Button>
        </div>
        <StayingMessages>
          {notice && (
            <SavedMark testid="knowledge-editor-notice" className="justify-end">
              {notice}
            </SavedMark>
          )}
          {hasConflict && (
            <Card
              variant="warning"
              role="alert"
              testid="knowledge-conflict-banner"
              className="flex-row items-center gap-panel px-card-compact py-card-pad-sm text-xs"
            >
              <span className="flex-1 leading-relaxed">{texts.conflict}</span>
              <Button
                variant="outline"
                size="xs"
                testid="knowledge-reload-latest"
                onClick={props.onReloadLatest}
              >
                {texts.reloadLatest}
              </Button>
            </Card>
          )}
          {!hasConflict && props.error && (
            <ErrorLine testid="knowledge-editor-error">{props.error}</ErrorLine>
          )}
        </StayingMessages>
      </header>
      {doc?.sourceGoalIds && doc.sourceGoalIds.length > 0 && (
        <div data-testid="knowledge-source-goals" className="flex flex-wrap items-center gap-stack text-xs">
          <span className="text-muted-foreground">{texts.sourceGoals}</span>
          {doc.sourceGoalIds.map((goalId) => (
            <Button
              key={goalId}
              variant="secondary"
              size="2xs"
              radius="full"
              testid={`knowledge-source-goal-${goalId}`}
              onClick={() => props.onOpenGoal(goalId)}
            >
              {goalId}
            </Button>
          ))}
        </div>
      )}
      <Fields
        key={doc?.docId}
        missing={missing}
        fields={fields}
        isNew={doc === null}
        onChange={(changes) => {
          // Merges the change into all other fields and keeps the base. The revision is left out
          // because the owner stores the draft for whichever revision comes next.
          const draft = { base, fields: { ...fields, ...changes } };
          // The message stays while its field is still the one found missing, and goes as soon as
          // it is filled. Another field that is missing too is not reported until the next attempt
          // to save.
          if (missing && findMissingField(draft.fields) !== missing) setMissing(null);
          setForm({ revision, ...draft });
          // The owner gets the same draft that the form has just stored, so beginning anew from
          // findDraft can restore the latest keystroke.
          props.onType(doc?.docId, draft);
        }}
      />
    </form>
  );
}
