import { expect, it } from 'vitest';
import { readStoredConversation } from '../../session_chat/messages/stored_conversation';
import { reflectionInstruction } from './reflection_instruction';

it('has an agent look back on what was answered, as a service that has refused a text would refuse it here, too', () => {
  const ask = (content: string) => ({ role: 'user', content });
  const say = (content: string, status = 'completed', error?: string) => ({
    role: 'assistant',
    content,
    status,
    metadataJson: JSON.stringify({ error }),
  });
  const stopped = { ...say('', 'canceled'), orderedParts: [{ type: 'status', status: 'stopped' }] };
  const said = [ask('Bad'), say('', 'failed', 'Filtered'), ask('Go'), stopped, ask('Hi'), say('Hello')];
  const instruction = reflectionInstruction('', [readStoredConversation(said, 's')]);
  const material: unknown = JSON.parse(instruction.slice(instruction.lastIndexOf('\n')));
  expect(material).toMatchObject([{ text: 'Hi' }, { text: 'Hello' }]);
});
