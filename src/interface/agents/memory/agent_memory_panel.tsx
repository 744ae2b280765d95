/*
 * Shows one agent's memories by tier, category and search, above a form that writes a new one or
 * changes one that there is. The store from `createAgentMemories` holds the list and the course of
 * saving. The draft and the tier are kept outside the component under the agent's id and so
 * outlive an unmount, while category and search begin anew. Typing, choosing a card, cancelling
 * and a finished save all go through `edit`, which sets draft and tier together. Another tab or
 * card goes through the discard question when a memory is being edited.
 */
import { useStore } from '@nanostores/react';
import { Brain, RefreshCw, Search, SearchX, Sparkles } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { type AgentMemoryTier, MEMORY_TIERS } from '../../../shared/api/agent_records';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { listAgentMemories, saveAgentMemory } from '../../data/agent_operations';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { Input } from '../../design/input';
import { useDiscardQuestion } from '../../design/leave_question';
import { LoadingLine } from '../../design/loading_line';
import { useUnsaved, useUnsavedText } from '../../stores/unsaved_texts';
import { SegmentTabs } from '../segment_tabs';
import { createAgentMemories } from './agent_memories';
import { MemoryCard } from './memory_card';
import { filterMemories, isMemoryTier, NOTHING_WRITTEN, readWrittenMemory } from './memory_entries';
import { useMemoryTexts } from './memory_texts';
import './agent_memory.css';

interface AgentMemoryPanelProps {
  agentId: string;
  spaceId: string;
  /** A turn is running, so the agent cannot begin to tidy up. */
  isOrganizing: boolean;
  onOrganize(): void;
}

/** An agent's lasting memories, and the form to write them. */
export function AgentMemoryPanel({ agentId, spaceId, isOrganizing, onOrganize }: AgentMemoryPanelProps) {
  const texts = useMemoryTexts();
  // Made once per mount: a later `agentId` or `spaceId` does not reach this store. Whoever renders
  // the panel has to give it a key per agent, or the old agent's memories stay while the draft is
  // already the new one's.
  const [store] = useState(() =>
    createAgentMemories({ listAgentMemories, saveAgentMemory }, agentId, spaceId),
  );
  const { memories: known, isLoading, isSaving, error } = useStore(store.state);
  // Null means not read yet, which the tabs and the loading line tell apart from an empty list.
  // The calculations below need no such difference.
  const memories = known ?? [];
  const [category, setCategory] = useState<string | null>(null);
  const [search, setSearch] = useState('');
  // Who writes may look something up elsewhere.
  const [written, setWritten] = useUnsaved(`memory:${agentId}`, NOTHING_WRITTEN, readWrittenMemory);
  const { editedId, content } = written;
  const [keptTier, setTier] = useUnsavedText(`memory_tier:${agentId}`, 'episodic');
  // The draft's own tier goes first, then the kept one. Both are stored strings, so a value that
  // is no tier is passed over: a draft tier of '' and a kept 'semantic' give 'semantic'.
  const tier = [written.tier, keptTier].find(isMemoryTier) ?? 'episodic';
  // Starts with the present value, so that mounting does not count as a change. After that the
  // list is read again both when tidying up begins and when it ends.
  const wasOrganizing = useRef(isOrganizing);
  useEffect(() => {
    if (wasOrganizing.current !== isOrganizing) void store.read();
    wasOrganizing.current = isOrganizing;
  }, [store, isOrganizing]);

  // Called without arguments, it empties the form. An id with an empty text is still an edit, so
  // clearing the field does not turn it into a new memory; without an id, an empty text leaves no
  // draft. The tier is set as well, because the draft's tier is gone once the draft is.
  const edit = (id = '', text = '') => {
    setTier(tier);
    setWritten(id || text ? { editedId: id, tier, content: text } : NOTHING_WRITTEN);
  };
  // Empty for a new memory, and for an edited one that is not in the list, as before the first
  // read. Any text that is not blank then counts as unsaved.
  const stored = memories.find(({ id }) => id === editedId)?.content ?? '';
  // Blank text, or text equal to what is stored, is nothing that could be lost.
  const discarding = useDiscardQuestion(() => content.trim() !== '' && content !== stored);
  // The draft has to change too: its tier goes before the kept one, so the old tab would otherwise
  // stay active. An edit is dropped, since its memory belongs to the tier being left. The category
  // is reset because the next tier may not have it, which would leave the list empty with no radio
  // button checked.
  const changeTier = (next: AgentMemoryTier) => {
    setTier(next);
    setCategory(null);
    // A new memory may have been written before its tier was chosen.
    setWritten(editedId || !content ? NOTHING_WRITTEN : { ...written, tier: next });
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The form is emptied after a save that worked; a failed one leaves the text to be sent again.
    // An empty `editedId` becomes undefined, which makes it a new memory.
    if (content.trim() !== '' && (await store.save(tier, content, editedId || undefined))) edit();
  };
  // Taken before category and search apply, so that choosing a category does not remove the others
  // from the choice.
  const ofTier = memories.filter((memory) => memory.tier === tier);
  const categories = [...new Set(ofTier.map(({ taskCategory }) => taskCategory))];
  const shown = filterMemories(memories, { tier, category, search });
  // Holds back the refresh, organize and save buttons. The text field is locked by saving alone,
  // so one can go on writing during a read.
  const isBusy = isLoading || isSaving;
  const hasMemories = ofTier.length > 0;

  return (
    <section className="agent-memory" aria-label={texts.memory}>
      <header>
        <SegmentTabs
          items={MEMORY_TIERS.map((id) => ({
            id,
            label: known ? `${texts[id]} ${known.filter((memory) => memory.tier === id).length}` : texts[id],
          }))}
          active={tier}
          ariaLabel={texts.tiers}
          onChange={(next) =>
            editedId ? discarding.request(() => changeTier(next), texts.dropsEdit) : changeTier(next)
          }
        />
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={store.load}>
          <RefreshCw aria-hidden />
          {texts.refresh}
        </Button>
        <Button variant="outline" size="sm" disabled={isOrganizing || isBusy} onClick={onOrganize}>
          <Sparkles aria-hidden />
          {texts.organize}
        </Button>
      </header>
      {error && (
        <p className="agent-memory-error" role="alert">
          {texts.failed}
          {error}
          <Button variant="outline" size="xs" onClick={store.load}>
            {texts.retry}
          </Button>
        </p>
      )}
      <div className="agent-memory-filters">
        <fieldset aria-label={texts.categories}>
          {texts.category}
          {[null, ...categories].map((each) => (
            <label key={each}>
              <input
                type="radio"
                name="memory-category"
                checked={category === each}
                onChange={() => setCategory(each)}
              />
              {each === null ? texts.allCategories : texts.nameOf(each)}
            </label>
          ))}
        </fieldset>
        <div className="agent-memory-search">
          <Search aria-hidden />
          <Input
            type="search"
            size="xs"
            aria-label={texts.search}
            placeholder={`${texts.search}…`}
            value={search}
            onValueChange={setSearch}
          />
        </div>
      </div>
      <div className="agent-memory-cards" role="tabpanel" aria-label={texts[tier]} aria-busy={isLoading}>
        {!known && !error && <LoadingLine>{texts.loading}</LoadingLine>}
        {known && shown.length === 0 && (
          <EmptyState
            testid="agent-memory-empty"
            icon={hasMemories ? SearchX : Brain}
            heading={hasMemories ? texts.noMatch : texts.none(texts[tier])}
            hint={hasMemories ? texts.noMatchHint : texts.noneHint}
          />
        )}
        {shown.map((memory) => (
          <MemoryCard
            key={memory.id}
            memory={memory}
            isSaving={isSaving}
            onEdit={() => discarding.request(() => edit(memory.id, memory.content), texts.dropsEdit)}
          />
        ))}
      </div>
      <form onSubmit={submit}>
        <label htmlFor="agent-memory-content">{editedId ? texts.edited : texts.written}</label>
        <LongTextarea
          id="agent-memory-content"
          aria-label={texts.content}
          placeholder={texts.contentHint}
          rows={3}
          required
          disabled={isSaving}
          value={content}
          onValueChange={(text) => edit(editedId, text)}
        />
        <div>
          <Button type="submit" size="sm" disabled={isBusy || content.trim() === ''}>
            {isSaving ? texts.saving : texts.save}
          </Button>
          {editedId && (
            <Button variant="outline" size="sm" onClick={() => edit()}>
              {texts.cancel}
            </Button>
          )}
        </div>
      </form>
      {discarding.question}
    </section>
  );
}
