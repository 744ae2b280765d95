/*
 * Checks how a skill's file is parted into facts and text, and how the reader goes through names
 * and drops an overtaken read.
 */
import { expect, it, vi } from 'vitest';
import type { CapabilityItem } from '../../providers/capability_item';
import { splitSkillDocument } from './skill_document';
import { createSkillReader } from './skill_reader';

// A line without a colon, or with one at its very start, becomes a key as a whole. The last two
// rows have no exact line of dashes at the start, so they stay whole.
it.each([
  [
    '---\r\nname: a\r\nDescription : long\r\nversion\r\n:odd\r\n---\r\nText',
    ['name=a', 'version=', ':odd='],
    'Text',
  ],
  ['---\n---\nText', [], 'Text'],
  ['--- \nname: a\n---\n', [], '--- \nname: a\n---\n'],
  ['Text\n---\n', [], 'Text\n---\n'],
])('parts the facts of %j from its text', (content, facts, body) => {
  const document = splitSkillDocument(content);
  expect(document.facts.map(({ key, value }) => `${key}=${value}`)).toEqual(facts);
  expect(document.body).toBe(body);
});

const skill = (id: string): CapabilityItem => ({
  ...{ id, category: 'skills', key: '', title: '', summary: '', content: '', statusText: '' },
});

it('asks for a skill by each of its names and shows only the last one', async () => {
  const getSkillDetail = vi.fn(async (id: string) => {
    if (id !== '@a/b/write_well' && id !== 'second') throw new Error(`no ${id}`);
    return { content: id };
  });
  const reader = createSkillReader({ getActiveSpaceId: () => 's', getSkillDetail });
  await reader.read(skill('@a.b:WriteWell'));
  expect(reader.state.get().content).toBe('@a/b/write_well');
  // Not awaited, so that the second read starts before this one ends.
  const first = reader.read(skill('@a.b:WriteWell'));
  await reader.read(skill('second'));
  await first;
  expect(reader.state.get()).toEqual({ isLoading: false, error: null, content: 'second' });
  await reader.read(skill('unknown'));
  expect(reader.state.get().error).toBe('技能读取失败：no unknown');
});
