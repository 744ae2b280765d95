/*
 * Checks how the forms for schedules and event sources are filled, judged complete, merged and
 * turned into what is sent. The cases call plain functions, with no rendering and no daemon. Most
 * open a form from a stored record or from nothing, change some fields and compare the result.
 */
import { expect, it } from 'vitest';
import type { ScheduledTrigger, TriggerEventSource } from '../../shared/api/trigger_records';
import { openEventSourceForm, toEventSourceUpdate, toNewEventSource } from './event_source_form';
import {
  isTriggerFormComplete,
  openTriggerForm,
  projectOptionLabels,
  toTriggerInput,
  withEntered,
} from './trigger_form';

const projects = [{ id: 'p1', name: 'First' }];
/**
 * The blanks around both texts show that sending trims them.
 */
const texts = { name: ' Check ', prompt: ' look ' };

it('sends only the schedule that was chosen and leaves a paused trigger paused', () => {
  const stored: ScheduledTrigger = {
    ...{ id: 't', name: 'Old', enabled: false, targetScope: 'assistant', prompt: 'old' },
    ...{ scheduleType: 'cron', cronExpression: ' 5 4 * * * ', timeZoneId: 'Europe/Oslo' },
  };
  // Opening keeps the blanks around the stored cron expression; they go only in `toTriggerInput`.
  const form = { ...openTriggerForm(stored, projects), ...texts };
  expect(toTriggerInput(form, 'Asia/Tokyo', false)).toEqual({
    ...{ name: 'Check', enabled: false, targetScope: 'assistant', targetProjectId: null, prompt: 'look' },
    ...{ scheduleType: 'cron', intervalMinutes: null, dailyTime: null, cronExpression: '5 4 * * *' },
    timeZoneId: 'Asia/Tokyo',
  });
  // The stored trigger had neither project nor interval, so opening filled in the first project
  // and the default of 30 minutes. Switching scope and type brings them to light, while the cron
  // expression is still in the form but is sent as null.
  const other = { ...form, scope: 'project' as const, scheduleType: 'interval' as const };
  expect(toTriggerInput(other, 'Local', true)).toMatchObject({
    ...{ targetProjectId: 'p1', intervalMinutes: 30, cronExpression: null },
  });
});

it.each([
  [{}, true],
  [{ prompt: ' ' }, false],
  [{ projectId: '' }, false],
  [{ projectId: 'gone' }, false],
  [{ projectId: '', scope: 'assistant' as const }, true],
  [{ scheduleType: 'cron' as const, cronExpression: ' ' }, false],
  [{ scheduleType: 'daily' as const, dailyTime: '' }, false],
])('with %j a trigger can be saved: %s', (changes, isComplete) => {
  // `changes` comes last so that it wins over the valid values. With no changes the form is
  // complete because "p1" was chosen on opening.
  const form = { ...openTriggerForm(null, projects), ...texts, ...changes };
  expect(isTriggerFormComplete(form, projects)).toBe(isComplete);
});

it('names each project so that it can be told from the others', () => {
  // "p1" only repeats the id "P1" in other case, so the folder "shop" is used. "D:" is a bare
  // drive and gives way to the id, the two films get their ids added, and a blank id leaves just
  // the word for unknown.
  const choices = [
    { id: 'P1', name: 'p1', rootPath: 'C:\\work\\shop\\' },
    { id: 'p2', rootPath: 'D:\\' },
    { id: 'p3', name: 'Film', rootPath: '/other' },
    { id: 'p4', name: 'Film' },
    { id: ' ' },
  ];
  const labels = ['shop', 'unknown (p2)', 'Film (p3)', 'Film (p4)', 'unknown'];
  expect(projectOptionLabels(choices, 'unknown')).toEqual(labels);
});

it('sends of an event source what its kind has and what may change', () => {
  const limits = { maxPayloadBytes: 65_536, rateLimitPerMinute: 10 };
  const source: TriggerEventSource = {
    ...{ id: 's', name: 'Feed', sourceType: 'rss', targetType: 'assistant', sessionId: 'a' },
    ...{
      url: 'https://a/feed',
      promptTemplate: '{{title}}',
      rateLimitPerMinute: 10,
      pollIntervalMinutes: 15,
    },
  };
  const form = openEventSourceForm(source, projects);
  const common = { name: 'Feed', url: 'https://a/feed', promptTemplate: '{{title}}', ...limits };
  const feed = { pollIntervalMinutes: 15, backfillOnConnect: false };
  expect(toEventSourceUpdate(form, 's')).toEqual({ id: 's', ...common, ...feed });
  // As a websocket the source loses the two feed fields, and the project chosen on opening is now
  // sent.
  expect(toNewEventSource({ ...form, sourceType: 'websocket', target: 'project' })).toEqual({
    ...common,
    ...{ sourceType: 'websocket', targetType: 'project', projectId: 'p1', sessionId: 'a' },
  });
});

it('edits a trigger as another window has left it, with its times as one thing', () => {
  const opened = { ...openTriggerForm(null, []), name: 'Old', prompt: 'Old' };
  const latest: typeof opened = { ...opened, prompt: 'New', scheduleType: 'daily', dailyTime: '07:00' };
  expect(withEntered(latest, opened, { ...opened, name: 'Mine' })).toEqual({ ...latest, name: 'Mine' });
  // One changed minute count takes the whole timing from the entered form, so the type goes back
  // to interval although `latest` is daily. The prompt wasn't touched and stays "New".
  const retimed = { ...opened, intervalMinutes: 7 };
  expect(withEntered(latest, opened, retimed)).toEqual({ ...retimed, prompt: 'New' });
});
