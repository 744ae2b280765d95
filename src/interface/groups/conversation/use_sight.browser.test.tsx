import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { useSight } from './use_sight';

it('what shows in a window that the user has left stays new until he is back', async () => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const latestAnswers = [{ ownerId: 'lead', sessionId: 'talk', answeredAtUnixMs: Date.now() - 5000 }];
  projectUnreadStore.setTeams([{ id: 't1', latestAnswers }]);
  const Talk = () => {
    useSight('talk', [{ id: 'm1', role: 'assistant', parts: [], status: 'complete', createdAt: '' }]);
    return null;
  };
  const root = createRoot(document.body.appendChild(document.createElement('main')));
  flushSync(() => root.render(<Talk />));
  const isNew = () => 'talk' in projectUnreadStore.unreadSessions.get();
  await new Promise(requestAnimationFrame);
  expect(isNew()).toBe(true);
  hasFocus.mockReturnValue(true);
  window.dispatchEvent(new Event('focus'));
  await expect.poll(isNew).toBe(false);
  root.unmount();
});
