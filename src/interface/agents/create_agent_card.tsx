import { type FormEvent, useState } from 'react';
import { Button } from '../design/button';
import { handFocusTo } from '../design/focus_handover';
import { Input } from '../design/input';
import { useUnsavedText } from '../stores/unsaved_texts';
import { useAgentsTexts } from './agents_texts';
import type { AgentsWorkspace } from './agents_workspace';

export function CreateAgentCard({ workspace }: { workspace: AgentsWorkspace }) {
  const texts = useAgentsTexts();
  const [text, setText] = useUnsavedText('new_agent', '');
  const [isBusy, setIsBusy] = useState(false);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    setIsBusy(true);
    if (await workspace.createAgentFromRoleModels(text)) {
      setText('');
      handFocusTo('agent-heading');
    } else setIsBusy(false);
  };
  return (
    <form className="agent-creation" onSubmit={submit}>
      <h1>{texts.createHeading}</h1>
      <p>{texts.createHint}</p>
      <div>
        <Input
          autoFocus
          aria-label={texts.createHeading}
          data-testid="agent-create-input"
          placeholder={texts.createPlaceholder}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button type="submit" disabled={isBusy || text.trim() === ''}>
          {texts.create}
        </Button>
        <Button
          variant="outline"
          onClick={() => {
            setText('');
            workspace.isCreating.set(false);
            handFocusTo('agent-new');
          }}
        >
          {texts.cancel}
        </Button>
      </div>
    </form>
  );
}
