import { expect, it } from 'vitest';
import { fetchAllProjectTodos, listProjectTodos } from './project_activity_operations';
import { removeBridge, scriptBridge } from './testing/scripted_bridge';

it('walks the tree of a project, parents first and each task once', async () => {
  const children: Record<string, string[]> = { top: ['a'], a: ['b', 'c'], c: ['b'] };
  const bridge = scriptBridge({
    listProjectTodos: async (query) => {
      const parentId = typeof query === 'string' ? null : query.parentId;
      return (children[parentId ?? 'top'] ?? []).map((id) => ({ id }));
    },
  });
  expect(await fetchAllProjectTodos('p')).toEqual([{ id: 'a' }, { id: 'b' }, { id: 'c' }]);
  expect(bridge.calls).toHaveLength(4);
});

it('asks the daemon itself without the bridge', async () => {
  const asked: string[] = [];
  const answers = [Response.json({ todos: [{ id: 'a' }] }), new Response('gone', { status: 404 })];
  removeBridge({
    fetch: async (address) => {
      asked.push(address);
      return answers.shift() ?? Response.error();
    },
  });
  const list = () => listProjectTodos(' p ', { status: 'in work', parentId: null }, 'http://127.0.0.1:5/');
  expect(await list()).toEqual([{ id: 'a' }]);
  await expect(list()).rejects.toThrow('Failed to list project todos (404): gone');
  expect(await listProjectTodos(' ', {}, 'http://127.0.0.1:5')).toEqual([]);
  expect(asked).toEqual(Array(2).fill('http://127.0.0.1:5/api/v1/project-todos?projectId=p&status=in+work'));
});
