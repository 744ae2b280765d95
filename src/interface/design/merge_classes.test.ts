/*
 * Checks the class merger from two sides: lists of classes against the text they merge to, and the
 * token tables behind the merger against the style sheets themselves. A size that is added to the
 * sheets but not to its table fails the second test.
 */
import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { designTokens, opacitySteps, sizeTokens, stackingLayers } from './design_tokens';
import { mergeClasses } from './merge_classes';

describe('mergeClasses', () => {
  // What survives stays where it stood: of `px-panel py-card-pad-sm` and `px-card-compact` the
  // first goes, which leaves the `py` class ahead of the later `px` one.
  it.each([
    [['h-control-md', 'h-control-sm'], 'h-control-sm'],
    [['px-panel py-card-pad-sm', 'px-card-compact'], 'py-card-pad-sm px-card-compact'],
    [['max-w-dialog', 'max-w-settings'], 'max-w-settings'],
    [['max-w-chat', 'max-w-dialog'], 'max-w-dialog'],
    [['min-w-menu', 'min-w-menu-sm'], 'min-w-menu-sm'],
    [['h-control-md w-sidebar', 'size-icon-lg'], 'size-icon-lg'],
    [['translate-x-switch-thumb-offset', 'translate-x-0'], 'translate-x-0'],
    [['disabled:opacity-half', 'disabled:opacity-100'], 'disabled:opacity-100'],
    [
      ['bg-muted/half text-2xs text-muted-foreground', 'bg-card text-sm'],
      'text-muted-foreground bg-card text-sm',
    ],
    [['hover:bg-muted', 'bg-muted'], 'hover:bg-muted bg-muted'],
    [[{ 'pointer-events-none': false }, '', null, [['a', { b: true }], 0]], 'a b'],
    [['kyt-own', 'kyt-own-too'], 'kyt-own kyt-own-too'],
    [[], ''],
  ])('%j gives "%s"', (values, expected) => {
    expect(mergeClasses(...values)).toBe(expected);
  });

  it('knows every named size of the style sheet', () => {
    const sheet = ['tokens.css', 'foundation.css']
      .map((file) => readFileSync(new URL(file, import.meta.url), 'utf8').split('/* These three keep')[0])
      .join('\n');
    const tables = { ...designTokens, ...sizeTokens, opacity: opacitySteps, 'z-index': stackingLayers };
    // A sheet line that starts with `  --spacing-panel:` yields `panel` for the table `spacing`.
    // Repeats count once, and arrays are compared in order, so a table lists its names as they
    // first appear in the sheets.
    const inSheet = Object.fromEntries(
      Object.keys(tables).map((table) => [
        table,
        [
          ...new Set(
            [...sheet.matchAll(new RegExp(`^ +--${table}-([\\w-]+):`, 'gm'))].map(([, name]) => name),
          ),
        ],
      ]),
    );
    expect(inSheet).toEqual(tables);
  });
});
