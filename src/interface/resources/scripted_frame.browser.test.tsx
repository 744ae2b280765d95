/*
 * Runs small pages in a real browser inside `ScriptedFrame` and judges them by the messages they
 * post to the window. Each page is written as a string and reports what happens to it, while the
 * test polls the collected words until they match. The cases cover a page that reloads itself,
 * forms and storages, and sound that must stop while the page is unseen.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ScriptedFrame, tellPagesOfSight } from './scripted_frame';

let root: Root;
const place = document.createElement('div');
beforeEach(() => {
  root = createRoot(place);
});
afterEach(() => root.unmount());

it('shows a page again that loads itself anew', async () => {
  document.body.append(place);
  const said: unknown[] = [];
  // The frame's own messages arrive at this window too, so only the page's two words are kept.
  window.addEventListener('message', ({ data }) => ['first', 'second'].includes(data) && said.push(data));
  // `name` belongs to the frame's window and outlives the reload. It is empty the first time, so
  // the page says `first`, sets it and reloads; the second run says `second` and stops.
  const html = `<script>
    parent.postMessage(name || 'first', '*');
    if (!name) addEventListener('load', () => setTimeout(() => { name = 'second'; location.reload(); }));
  </script>`;
  root.render(<ScriptedFrame title="Page" html={html} />);
  await expect.poll(() => said).toEqual(['first', 'second']);
});

it('serves forms and storages, of which the browser gives such a page none', async () => {
  document.body.append(place);
  const said: unknown[] = [];
  window.addEventListener('message', ({ data }) => Array.isArray(data) && said.push(data));
  // The first click finds the required field empty and must report nothing. The other four steps
  // give five lines, since closing the dialog reports its submit and then its stored answer.
  // `count` lies in the session storage, so asking the local one for it gives null.
  const html = `<form id="tasks"><input name="task" required><button value="add"><b>Add</b></button></form>
    <form id="search"><input></form>
    <dialog open><form method="dialog"><button value="yes">Yes</button></form></dialog>
    <script>
      const [add, task, find] = ['b', 'input', '#search input'].map((name) => document.querySelector(name));
      const dialog = document.querySelector('dialog');
      const say = (...words) => parent.postMessage(words, '*');
      addEventListener('submit', (event) => {
        if (event.target.method !== 'dialog') event.preventDefault();
        say(event.target.id, event.submitter?.value);
      });
      dialog.onclose = () => {
        localStorage.answer = dialog.returnValue;
        sessionStorage.setItem('count', 1);
        say(localStorage.getItem('answer'), localStorage.length, sessionStorage.count, localStorage.getItem('count'));
      };
      const steps = [
        () => add.click(),
        () => { task.value = 'Milk'; add.click(); },
        () => find.dispatchEvent(new KeyboardEvent('keypress', { key: 'Enter', bubbles: true })),
        () => document.querySelector('#search').requestSubmit(),
        () => dialog.querySelector('button').click(),
      ];
      steps.forEach((step, index) => setTimeout(step, index * 50));
    </script>`;
  root.render(<ScriptedFrame title="Page" html={html} />);
  await expect
    .poll(() => said)
    .toEqual([
      ['tasks', 'add'],
      ['search', undefined],
      ['search', undefined],
      ['', 'yes'],
      ['yes', 1, '1', null],
    ]);
});

it('silences a page that nobody sees until it is seen again', async () => {
  document.body.append(place);
  const said: unknown[] = [];
  window.addEventListener('message', ({ data }) => Array.isArray(data) && said.push(...data));
  const silence = `data:audio/wav;base64,${btoa(`RIFF\xa4\x1f\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\b\0data\x80\x1f\0\0${'\x80'.repeat(8064)}`)}`;
  // The page plays the looped sound again as soon as it is paused, so `refused` shows that later
  // attempts are turned down too. The meter listens behind the destination and reports just the
  // changes between sound and silence.
  const html = `<script>
    const say = (text) => parent.postMessage([text], '*');
    const sound = Object.assign(document.createElement('video'), { src: '${silence}', loop: true, muted: true });
    sound.onplay = () => say('play');
    sound.onpause = () => sound.play().catch(() => say('refused'));
    sound.play();
    const context = new AudioContext();
    const meter = new AnalyserNode(context);
    context.destination.connect(meter);
    const tone = new OscillatorNode(context);
    tone.connect(context.destination);
    tone.start();
    let wasHeard = false;
    setInterval(() => {
      const wave = new Float32Array(meter.fftSize);
      meter.getFloatTimeDomainData(wave);
      const isHeard = wave.some((value) => value !== 0);
      if (isHeard !== wasHeard) say(isHeard ? 'tone' : 'no tone');
      wasHeard = isHeard;
    }, 10);
  </script>`;
  root.render(<ScriptedFrame title="Page" html={html} />);
  const heard = ['play', 'tone'];
  // Sorted because video and tone start independently.
  await expect.poll(() => said.toSorted()).toEqual(heard);
  // Cleared before the switch, so that words from the earlier state don't count.
  said.length = 0;
  tellPagesOfSight(place, false);
  await expect.poll(() => said.toSorted()).toEqual(['no tone', 'refused']);
  said.length = 0;
  tellPagesOfSight(place, true);
  await expect.poll(() => said.toSorted()).toEqual(heard);
});
