/*
 * Tests the design components together in a real browser, where computed styles, focus, layout and
 * pointer input are the real ones. Each test draws into a fresh root and acts mostly through the
 * browser's own mouse and keyboard. The first group measures looks and accessibility in both
 * themes, and the others cover focus, layers, toasts and unsaved forms. Theme, locale, toasts and
 * emulated media live outside the React root, so setup and cleanup have to reset them.
 */
import axe from 'axe-core';
import { type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Gallery } from '../gallery/gallery';
import { activeLocale } from '../texts/active_locale';
import { AppToaster } from './app_toaster';
import { ArmedButton } from './armed_button';
import { Badge } from './badge';
import { Button } from './button';
import { CardHeading } from './card';
import './design.css';
import { Dialog, DialogContent, DialogTitle } from './dialog';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './dropdown_menu';
import { FormDialog } from './form_dialog';
import { HelpTooltip } from './help_tooltip';
import { IconButton } from './icon_button';
import { Input } from './input';
import { notify } from './notify';
import { PageShown } from './page_shown';
import { Popover, PopoverContent, PopoverTrigger } from './popover';
import { Select, SelectContent, SelectItem, SelectTrigger } from './select';
import { Switch } from './switch';
import { useTabRow } from './tab_row';
import { Textarea } from './textarea';
import { unsavedWork } from './unsaved_work';

const rootElement = document.documentElement;
let root: Root;

beforeEach(() => {
  // Texts of the components' own come in Chinese, which is why a dialog's close button is looked
  // up by a Chinese name further down.
  activeLocale.set('zh-CN');
  rootElement.dataset.platform = 'desktop';
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
});

afterEach(() => {
  // Toasts are kept in a store outside React, so unmounting alone would let them turn up in the
  // next test.
  notify.dismiss();
  root.unmount();
  // The class sits on the html element, which clearing the body doesn't touch.
  rootElement.classList.remove('dark');
  // Also takes away what layers and tests have put next to the root.
  document.body.replaceChildren();
});

describe('looks', () => {
  // The expected colour of a role at half strength, written as CSS for the browser to work out.
  const half = (role: string) => `color-mix(in oklab, var(--${role}) 50%, transparent)`;
  // Name, element and the computed styles it must have. The name is test id, React key and label
  // in the result at once, so it must be unique.
  const cases: [string, ReactNode, Record<string, string>][] = [
    [
      'Button',
      <Button key="" />,
      {
        height: '32px',
        paddingInline: '16px',
        fontSize: '13px',
        borderRadius: '5px',
        backgroundColor: 'var(--foreground)',
        color: 'var(--background)',
      },
    ],
    [
      'Button, sm, full',
      <Button key="" size="sm" radius="full" variant="secondary" />,
      { height: '28px', paddingInline: '12px', borderTopWidth: '1px', backgroundColor: half('muted') },
    ],
    [
      'Button, xs, with icon',
      <Button key="" size="xs">
        <svg aria-hidden />
      </Button>,
      { height: '24px', paddingInline: '6px', fontSize: '12px', columnGap: '4px' },
    ],
    [
      'Button, disabled',
      <Button key="" disabled />,
      { backgroundColor: 'var(--primary-disabled)', pointerEvents: 'none' },
    ],
    ["Button, caller's height", <Button key="" className="h-control-sm" />, { height: '28px' }],
    [
      'IconButton, icon-xs',
      <IconButton key="" size="icon-xs" tip="" label="x" />,
      { height: '28px', width: '28px' },
    ],
    [
      'Badge, 2xs',
      <Badge key="" size="2xs" variant="success">
        1
      </Badge>,
      { height: '22px', paddingInline: '8px', fontSize: '11px', color: 'var(--success-foreground-aa)' },
    ],
    [
      'Switch, sm',
      <Switch key="" size="sm" defaultChecked />,
      { height: '16px', width: '28px', backgroundColor: 'var(--foreground)' },
    ],
    [
      'Textarea, plain',
      <Textarea key="" variant="plain" radius="xl" />,
      { borderRadius: '0px', paddingInline: '0px', minHeight: '64px' },
    ],
    ['CardHeading', <CardHeading key="">gy</CardHeading>, { lineHeight: '12px', height: '16px' }],
    ['usual "none"', <div key="" className="max-w-none" />, { maxWidth: 'none' }],
  ];

  it.each(['light', 'dark'])('follow the variant tables in the %s theme', async (theme) => {
    rootElement.classList.toggle('dark', theme === 'dark');
    root.render(
      cases.map(([name, element]) => (
        <div key={name} data-testid={name}>
          {element}
        </div>
      )),
    );
    // This case comes last in the table; once it is there, the whole table has been drawn.
    await expect.element(page.getByTestId('usual "none"')).toBeInTheDocument();
    // Lets the browser compute the expected colours, so that both sides of the comparison are
    // written in the same form.
    const probe = document.body.appendChild(document.createElement('i'));
    const measured = cases.map(([name, , expected]) => {
      // Picks the styled part inside the wrapper: the first match in document order. A new kind of
      // component may need its own selector here.
      const element = page
        .getByTestId(name)
        .element()
        .querySelector('button, textarea, h3, [data-slot=badge], .max-w-none');
      // Without this a component that rendered nothing would fail with a less telling error.
      if (!element) throw new Error(`${name} drew nothing.`);
      const style = getComputedStyle(element);
      // The cast only satisfies the type of the style object; the key can be any property named in
      // the table.
      return [name, Object.fromEntries(Object.keys(expected).map((key) => [key, style[key as 'color']]))];
    });
    const wanted = cases.map(([name, , expected]) => [
      name,
      Object.fromEntries(
        Object.entries(expected).map(([key, value]) => {
          // Plain values such as "32px" are compared as they stand, while anything with a variable
          // is resolved first.
          if (!value.includes('var(')) return [key, value];
          // A background or text colour alike can be resolved through `color`. For `half('muted')`
          // the probe yields the mixed, half-transparent colour of the current theme.
          probe.style.color = value;
          return [key, getComputedStyle(probe).color];
        }),
      ),
    ]);
    // Compared in one go, so that a failure shows all deviations of the table together.
    expect(measured).toEqual(wanted);
  });

  it.each(['light', 'dark'])(
    'the gallery passes the accessibility checker in the %s theme',
    async (theme) => {
      rootElement.classList.toggle('dark', theme === 'dark');
      root.render(<Gallery />);
      await expect.element(page.getByTestId('gallery-menu')).toBeInTheDocument();
      // Half-way from one colour to another nothing has its contrast.
      const moving = () => document.getAnimations().filter((each) => each instanceof CSSTransition);
      // A bare number is the timeout in milliseconds.
      await vi.waitFor(() => expect(moving()).toHaveLength(0), 5000);
      const findProblems = async () => {
        // The region rule wants all content inside landmarks, which a gallery drawn straight into
        // the body need not have.
        const { violations } = await axe.run(document.body, { rules: { region: { enabled: false } } });
        // One line of text for each element at fault, so that the failed comparison with an empty
        // list names the rule, the markup and the reason.
        return violations.flatMap(({ id, nodes }) =>
          nodes.map((node) => `${id}: ${node.html} ${node.failureSummary}`),
        );
      };
      // Parts that are too wide can be reached by keyboard only once their width was measured.
      await vi.waitFor(async () => expect(await findProblems()).toEqual([]), 20_000);
    },
  );
});

// Contrast themes replace the page's colours with a few of the system's, so a state shown by
// colour alone could vanish.
it('shows in a contrast theme what is chosen, on and in focus', async () => {
  // Goes through the browser's debugging protocol, as a page can't switch this media feature
  // itself.
  const emulate = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
  await emulate('active');
  // The emulation outlasts the test, so it has to be reset even when an expectation fails.
  try {
    root.render([
      <Button key="chosen" aria-pressed />,
      <Button key="other" />,
      <Switch key="on" checked />,
      <Switch key="off" checked={false} />,
    ]);
    await expect.poll(() => document.querySelectorAll('button').length).toBe(4);
    // Moves the focus to the first button, whose outline is read at the end.
    await userEvent.tab();
    // Relies on the document order of the four elements drawn above; a switch is a button too.
    const [chosen, other, on, off] = [...document.querySelectorAll('button')].map(
      (button) => getComputedStyle(button).backgroundColor,
    );
    expect(chosen).not.toBe(other);
    // A switch that is on looks like the pressed button, and one that is off like the other
    // button.
    expect([on, off]).toEqual([chosen, other]);
    // The usual focus ring is a shadow, and forced colours remove shadows, so a real outline has
    // to take its place.
    expect(getComputedStyle(document.activeElement ?? document.body).outlineStyle).toBe('solid');
  } finally {
    await emulate('none');
  }
});

it('opens help under a finger', async () => {
  root.render(<HelpTooltip content="What it is for." />);
  const button = page.getByRole('button');
  await expect.element(button).toBeVisible();
  // The test page may run within a frame, while touches are placed by the coordinates of the outer
  // window.
  const frame = window.frameElement?.getBoundingClientRect();
  const { x, y } = button.element().getBoundingClientRect();
  // Frame offset plus button offset, and 5 pixels more to land inside the button rather than on
  // its edge.
  const place = { x: (frame?.x ?? 0) + x + 5, y: (frame?.y ?? 0) + y + 5 };
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place] });
  // The end of a touch carries no points, as the finger has left.
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('What it is for.');
});

// The first value is the description expected for the element. A tip that only repeats the name,
// or part of it, adds none, while a tip that says something else becomes the description.
it.each([
  ['', <IconButton key="" tip="Rename" />],
  ['', <IconButton key="" tip="Rename" label="Rename note.md" />],
  ['Shows it in its folder', <IconButton key="" tip="Shows it in its folder" label="note.md" />],
  ['What it is for.', <HelpTooltip key="" content="What it is for." />],
])('says once what a button is called and what its tip adds: "%s"', async (description, element) => {
  root.render(element);
  const button = page.getByRole('button');
  // Checked before the tip opens, and again afterwards: the open tip must neither add to the
  // description nor replace it.
  await expect.element(button).toHaveAccessibleDescription(description);
  // Focus opens the tip without a mouse.
  await userEvent.tab();
  await expect.element(page.getByRole('tooltip')).toBeInTheDocument();
  await expect.element(button).toHaveAccessibleDescription(description);
});

// The heading is much narrower than its text. Hebrew runs from the right, so the cut must fall on
// the left, and the first letter has to touch the right edge.
it('shows the beginning of a Hebrew title that has no room', async () => {
  root.render(
    <h1 className="truncate" style={{ width: 100 }}>
      כותרת עם word ועוד הרבה מילים
    </h1>,
  );
  const title = page.getByRole('heading');
  await expect.element(title).toBeVisible();
  // The fallback is there for the type; the heading does have a text node.
  const text = title.element().firstChild ?? document;
  // A range around the first letter gives that letter's own box, which no element has.
  const letter = document.createRange();
  letter.setStart(text, 0);
  letter.setEnd(text, 1);
  const { right } = title.element().getBoundingClientRect();
  expect(letter.getBoundingClientRect().right).toBeCloseTo(right, 0);
});

it('lays no tip of a button over the menu that it has opened', async () => {
  root.render(
    <DropdownMenu>
      <DropdownMenuTrigger child={({ props }) => <IconButton tip="More" {...props} />} />
      <DropdownMenuContent>
        <DropdownMenuItem>Rename</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  // An open menu hides it from roles.
  const isTipShown = () => document.querySelector('[data-slot="tooltip-content"]') !== null;
  // Shows the tip first, so that the click has something to take away.
  await userEvent.hover(page.getByRole('button'));
  await expect.poll(isTipShown).toBe(true);
  await userEvent.click(page.getByRole('button'));
  await expect.element(page.getByRole('menuitem')).toBeInTheDocument();
  await expect.poll(isTipShown).toBe(false);
  await userEvent.click(page.getByRole('menuitem'));
  await expect.element(page.getByRole('menuitem')).not.toBeInTheDocument();
  // Checked without polling, at the moment the menu is gone: the button may have the focus again
  // by then, and that must not bring the tip back.
  expect(isTipShown()).toBe(false);
  // The mouse had moved to the menu entry, so this is a new hover, which may show the tip again.
  await userEvent.hover(page.getByRole('button'));
  await expect.poll(isTipShown).toBe(true);
});

describe('keyboard', () => {
  it('drives a menu and skips what is disabled', async () => {
    const chosen = vi.fn();
    root.render(
      <DropdownMenu>
        <DropdownMenuTrigger child={({ props }) => <IconButton tip="More" {...props} />} />
        <DropdownMenuContent>
          <DropdownMenuItem>Rename</DropdownMenuItem>
          <DropdownMenuItem disabled>Sync</DropdownMenuItem>
          <DropdownMenuItem onClick={chosen}>Delete</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>,
    );
    const trigger = page.getByRole('button', { name: 'More' });
    await expect.element(trigger).toBeInTheDocument();
    await userEvent.tab();
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('menuitem', { name: 'Rename' })).toHaveFocus();
    // One step down goes from Rename straight to Delete, past the disabled entry between them.
    await userEvent.keyboard('{ArrowDown}');
    await expect.element(page.getByRole('menuitem', { name: 'Delete' })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    // The menu closes after the choice and hands the focus back to its trigger.
    await expect.element(trigger).toHaveFocus();
    expect(chosen).toHaveBeenCalledOnce();
  });

  // Two parties want the focus here: the new field through `autoFocus`, and the closing menu for
  // its trigger. The field has to win.
  it('leaves the focus in the field that an entry of a menu has opened', async () => {
    function Page() {
      const [isNaming, setNaming] = useState(false);
      return (
        <>
          {isNaming && <Input autoFocus aria-label="Name" />}
          <DropdownMenu>
            <DropdownMenuTrigger child={({ props }) => <Button {...props}>More</Button>} />
            <DropdownMenuContent>
              <DropdownMenuItem onSelect={() => setNaming(true)}>Rename</DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </>
      );
    }
    root.render(<Page />);
    await userEvent.click(page.getByRole('button', { name: 'More' }));
    await userEvent.click(page.getByRole('menuitem'));
    // Waits until the menu is gone, since a menu that takes the focus back does so while closing.
    await expect.element(page.getByRole('menuitem')).not.toBeInTheDocument();
    await expect.element(page.getByLabelText('Name')).toHaveFocus();
  });

  it('gives the focus to the next record when a dialog has deleted the one it belonged to', async () => {
    function Page() {
      const [names, setNames] = useState(['A', 'B', 'C']);
      const [asked, setAsked] = useState('');
      return (
        <main>
          {names.map((name) => (
            <Button key={name} onClick={() => setAsked(name)}>
              {name}
            </Button>
          ))}
          <Dialog open={asked !== ''} onOpenChange={() => setAsked('')}>
            <DialogContent>
              <DialogTitle>Delete?</DialogTitle>
              <Button
                onClick={() => {
                  // The dialog closes first, and the record goes 300 ms later, like one that a
                  // server deletes. By then the focus may be back on the record's button, which
                  // vanishes beneath it.
                  setAsked('');
                  // `names` and `asked` are those of the render in which Yes was clicked, so
                  // clearing `asked` just before doesn't change what is removed.
                  setTimeout(() => setNames(names.filter((name) => name !== asked)), 300);
                }}
              >
                Yes
              </Button>
            </DialogContent>
          </Dialog>
        </main>
      );
    }
    root.render(<Page />);
    // Without `exact` a name would also match as part of a longer one.
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    // After B goes, C follows it. When C goes too, nothing comes after it, and the focus falls to
    // A, the one left.
    for (const [deleted, next] of [
      ['B', 'C'],
      ['C', 'A'],
    ] as const) {
      await userEvent.click(button(deleted));
      await userEvent.click(button('Yes'));
      await expect.element(button(next)).toHaveFocus();
    }
  });

  it('is over with the first click in a layer, and leaves the focus to whom that finds in a field', async () => {
    const choose = vi.fn();
    function Page() {
      const [isOpen, setOpen] = useState(false);
      return (
        <>
          <Input aria-label="Message" />
          <Popover open={isOpen} onOpenChange={setOpen}>
            <PopoverTrigger child={({ props }) => <Button {...props}>Model</Button>} />
            <PopoverContent side="bottom">
              <Button
                onClick={() => {
                  // Choosing also closes the layer, so the second click of a double click arrives
                  // while that layer is leaving.
                  choose();
                  setOpen(false);
                }}
              >
                Fast
              </Button>
            </PopoverContent>
          </Popover>
        </>
      );
    }
    root.render(<Page />);
    await userEvent.click(page.getByRole('button', { name: 'Model' }));
    // Two clicks in quick succession, of which the one that closes the layer may count.
    await userEvent.dblClick(page.getByRole('button', { name: 'Fast' }));
    expect(choose).toHaveBeenCalledOnce();
    // The layer goes while the mouse button is still down.
    await userEvent.click(page.getByLabelText('Message'), { delay: 500 });
    // Typed into whatever has the focus, so the field gets the full text only if it kept the
    // focus.
    await userEvent.keyboard('Hello there');
    await expect.element(page.getByLabelText('Message')).toHaveValue('Hello there');
  });

  it('keeps focus inside a dialog and gives it back', async () => {
    function Page() {
      const [isOpen, setOpen] = useState(false);
      return (
        <>
          <DropdownMenu>
            <DropdownMenuTrigger child={({ props }) => <Button {...props}>More</Button>} />
            <DropdownMenuContent>
              <DropdownMenuItem onSelect={() => setOpen(true)}>Delete…</DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
          <Button onClick={() => setOpen(true)}>Open</Button>
          <AppToaster />
          <Dialog open={isOpen} onOpenChange={setOpen}>
            <DialogContent>
              <DialogTitle>Delete?</DialogTitle>
              <Button>Delete</Button>
            </DialogContent>
          </Dialog>
        </>
      );
    }
    root.render(<Page />);
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    await expect.element(button('More')).toBeInTheDocument();
    // From here to the Escape the keyboard does everything: Tab reaches More, Enter opens the
    // menu, and Enter on its entry opens the dialog.
    await userEvent.tab();
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('menuitem')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(button('Delete')).toHaveFocus();
    await userEvent.tab();
    // The dialog's own close button, named in the locale set before each test.
    await expect.element(button('关闭')).toHaveFocus();
    await userEvent.tab();
    // From the last button Tab wraps round to the first instead of leaving the dialog.
    await expect.element(button('Delete')).toHaveFocus();
    await userEvent.keyboard('{Escape}');
    // The menu entry that opened the dialog no longer exists, so the focus goes to the menu's
    // trigger.
    await expect.element(button('More')).toHaveFocus();

    // The second click comes when the dialog is already opening, and must not close it as a click
    // outside.
    await userEvent.dblClick(button('Open'), { delay: 60 });
    const retry = vi.fn();
    notify.error('Failed', { action: { label: 'Retry', onClick: retry } });
    // The toast lies outside the dialog; it has to stay clickable, and pressing it must not
    // dismiss the dialog.
    await userEvent.click(page.getByText('Retry'));
    expect(retry).toHaveBeenCalledOnce();
    await expect.element(page.getByRole('dialog', { name: 'Delete?' })).toBeInTheDocument();
    await userEvent.keyboard('{Escape}');
    await expect.element(button('Open')).toHaveFocus();
  });

  it('chooses an entry with the empty value', async () => {
    const changed = vi.fn();
    // The select is controlled: `changed` only records the call, so the test has to draw the new
    // value itself.
    const draw = (value: string) =>
      root.render(
        <Select value={value} onValueChange={changed}>
          <SelectTrigger aria-label="Project" />
          <SelectContent>
            <SelectItem value="">None</SelectItem>
            <SelectItem value="p1">Survey</SelectItem>
          </SelectContent>
        </Select>,
      );
    const option = (name: string) => page.getByRole('option', { name });
    const button = page.getByRole('combobox');
    draw('p1');
    await expect.element(button).toHaveTextContent('Survey');
    await userEvent.tab();
    await userEvent.keyboard('{Enter}');
    // The list opens with the focus on the current value, not on its first entry.
    await expect.element(option('Survey')).toHaveFocus();
    await userEvent.keyboard('{ArrowUp}');
    await expect.element(option('None')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    // One call with the empty string: it is a value like the others, not a sign that nothing was
    // chosen.
    expect(changed.mock.calls).toEqual([['']]);

    // Does what an owner of the value would do after the change.
    draw('');
    // The list gives the focus back only when it has closed.
    await expect.element(button).toHaveFocus();
    await expect.element(button).not.toHaveTextContent('Survey');
    await userEvent.keyboard('{Enter}');
    await expect.element(option('None')).toHaveFocus();
    // The chosen entry carries an icon, and the others carry none.
    const isMarked = (name: string) => option(name).element().querySelector('svg') !== null;
    expect([isMarked('None'), isMarked('Survey')]).toEqual([true, false]);
  });
});

describe('toasts', () => {
  // The texts of the toasts in view, in document order. Two equal entries mean two separate
  // toasts.
  const shown = () =>
    page
      .getByRole('listitem')
      .elements()
      .map((toast) => toast.querySelector('[data-content]')?.textContent);

  it('refreshes an equal toast, also one that is just leaving', async () => {
    root.render(<AppToaster />);
    await vi.waitFor(() => expect(document.querySelector('section')).not.toBeNull());
    notify.success('Saved', '');
    notify.success('Saved');
    // Same title but another kind, so it stays a toast of its own. The error's message must not
    // appear in its text.
    notify.error('Saved', new Error('hidden'));
    // Three calls give two toasts, as the two successes have become one.
    await vi.waitFor(() => expect(shown()).toEqual(['Saved', 'Saved']));
    notify.dismiss();
    // Waits until a toast is marked as leaving but is still in the document, which is the moment
    // to be tested.
    await vi.waitFor(() => expect(document.querySelector('[data-removed=true]')).not.toBeNull());
    notify.success('Saved');
    // Leaves time for the dismissed toasts to go. The renewed one must not be swept away with
    // them.
    await new Promise((done) => setTimeout(done, 600));
    expect(shown()).toEqual(['Saved']);
  });

  it('follows the page into the dark theme', async () => {
    root.render(<AppToaster />);
    notify.info('Copied');
    await expect.element(page.getByText('Copied')).toBeInTheDocument();
    // Switched after the toast was drawn, so the toaster has to notice the class change rather
    // than read it once.
    rootElement.classList.add('dark');
    await vi.waitFor(() =>
      expect(document.querySelector('[data-sonner-theme]')?.getAttribute('data-sonner-theme')).toBe('dark'),
    );
  });
});

it('asks before Escape takes a written form away, and keeps the focus in it', async () => {
  const onClose = vi.fn();
  // Draws the same form again with another flag, so React keeps the field and what was written in
  // it.
  const draw = (isSaving: boolean) =>
    root.render(
      <FormDialog isSaving={isSaving} onClose={onClose}>
        <DialogContent>
          <DialogTitle>{isSaving ? 'Saving' : 'Note'}</DialogTitle>
          <Input testid="note" />
        </DialogContent>
      </FormDialog>,
    );
  draw(false);
  const field = page.getByTestId('note');
  const question = page.getByTestId('unsaved-changes');
  // Makes the form unsaved; from now on Escape has to ask first.
  await field.fill('Buy bread');
  await userEvent.keyboard('{Escape}');
  await page.getByTestId('btn-keep-editing').click();
  await expect.element(question).not.toBeInTheDocument();
  await expect.element(field).toHaveFocus();
  // Keeping on with the writing closes only the question.
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  await page.getByTestId('btn-discard-changes').click();
  // `onClose` is a mock and removes nothing, so the form is still there for the second half.
  expect(onClose).toHaveBeenCalledOnce();

  await expect.element(question).not.toBeInTheDocument();
  // While saving, Escape neither asks nor closes.
  draw(true);
  await expect.element(page.getByText('Saving')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(field).toHaveFocus();
  expect(question.query()).toBeNull();
  // Still the one call from discarding above.
  expect(onClose).toHaveBeenCalledOnce();
});

it('takes a form away with its page, and brings it back still unsaved', async () => {
  const onClose = vi.fn();
  // Hides the page around the form without unmounting the form's own component.
  const draw = (isShown: boolean) =>
    root.render(
      <PageShown value={isShown}>
        <FormDialog onClose={onClose}>
          <DialogContent>
            <DialogTitle>Note</DialogTitle>
            <Input testid="note" />
          </DialogContent>
        </FormDialog>
      </PageShown>,
    );
  draw(true);
  const field = page.getByTestId('note');
  await field.fill('Buy bread');
  draw(false);
  await expect.element(field).not.toBeInTheDocument();
  // A modal dialog blocks pointer input on the body, and has to lift that when it goes with its
  // page. Going this way isn't closing, so `onClose` stays silent.
  expect([getComputedStyle(document.body).pointerEvents, onClose.mock.calls]).toEqual(['auto', []]);
  // The hidden form is still reported, by its title, so the work in it isn't forgotten.
  expect(unsavedWork.find()).toEqual(['Note']);
  draw(true);
  await field.click();
  // The question shows that the form still counts as changed after its return.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTestId('btn-keep-editing')).toBeVisible();
});

it('tells the window of a form in which something was only chosen', async () => {
  root.render(
    <FormDialog onClose={() => {}}>
      <DialogContent>
        <DialogTitle>Job</DialogTitle>
        <Switch testid="on" />
      </DialogContent>
    </FormDialog>,
  );
  const choice = page.getByTestId('on');
  await expect.element(choice).toBeVisible();
  // A form that was merely opened is not unsaved work.
  expect(unsavedWork.find()).toEqual([]);
  // A switch fires no typing events, so its change must reach the form in another way.
  await choice.click();
  expect(unsavedWork.find()).toEqual(['Job']);
  root.render(null);
  // Polled, since `render` doesn't wait for the form to be unmounted and to withdraw its entry.
  await expect.poll(() => unsavedWork.find()).toEqual([]);
});

it('gives clicks and keys back as soon as a layer begins to fade', async () => {
  root.render(
    <>
      <Input testid="text" />
      <Popover>
        <PopoverTrigger child={({ props }) => <Button {...props}>Open</Button>} />
        <PopoverContent testid="panel" style={{ animationDuration: '5s' }}>
          <Input testid="search" />
        </PopoverContent>
      </Popover>
    </>,
  );
  const field = page.getByTestId('text');
  const opener = page.getByRole('button');
  await opener.click();
  await expect.element(page.getByTestId('search')).toHaveFocus();
  const panel = page.getByTestId('panel').element();
  // Taken while the panel is open, to probe the same spot when it has begun to fade.
  const { x, y } = panel.getBoundingClientRect();
  await userEvent.keyboard('{Escape}');
  // Checked at once, without polling. The fade takes 5 seconds, so the panel is still in the
  // document here, yet must already be out of use.
  expect(panel).toHaveProperty('inert', true);
  expect(document.activeElement).toBe(opener.element());
  // Neither the panel nor the box that the kit puts around it.
  expect(panel.parentElement?.contains(document.elementFromPoint(x + 5, y + 5))).toBe(false);
  // `fill` sets the value directly, while the `b` after it is typed to the focused element. "ab"
  // therefore proves that the fading panel hasn't taken the focus back.
  await field.fill('a');
  await userEvent.keyboard('b');
  await expect.element(field).toHaveValue('ab');
});

it('does not take a double click for a question and its answer', async () => {
  const remove = vi.fn();
  root.render(<ArmedButton label="Delete" onConfirm={remove} />);
  // The first click turns the button into a question; the second follows too quickly to be an
  // answer.
  await userEvent.dblClick(page.getByRole('button'));
  expect(remove).not.toHaveBeenCalled();
  // A separate click later is an answer, which also shows that the button was still asking.
  await userEvent.click(page.getByRole('button'));
  expect(remove).toHaveBeenCalledOnce();
});

it('takes a question back with Escape, and nothing else', async () => {
  const remove = vi.fn();
  const leaveScreen = vi.fn();
  // Stands for a screen that leaves on Escape, unless something inside has already used the key
  // and prevented its default.
  const hear = (event: KeyboardEvent) => event.defaultPrevented || leaveScreen();
  window.addEventListener('keydown', hear);
  root.render(<ArmedButton label="Delete" onConfirm={remove} />);
  await page.getByRole('button').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button')).toHaveTextContent('Delete');
  // The first Escape was used up by the question.
  expect(leaveScreen).not.toHaveBeenCalled();
  // With no question open, the key is free to reach the screen.
  await userEvent.keyboard('{Escape}');
  expect(leaveScreen).toHaveBeenCalledOnce();
  // The window outlives the test, and so would this listener.
  window.removeEventListener('keydown', hear);
});

it('gives the focus back to what opened a field, though that was drawn anew', async () => {
  function Name() {
    const [isEditing, setEditing] = useState(false);
    // The button is unmounted while the field shows, so the element that had the focus before is
    // gone for good, and another one is drawn later.
    if (!isEditing) return <Button testid="rename" onClick={() => setEditing(true)} />;
    // Any key ends the editing, which removes the field while it has the focus.
    return <Input autoFocus returnsFocus testid="name" onKeyDown={() => setEditing(false)} />;
  }
  root.render(<Name />);
  await page.getByTestId('rename').click();
  await expect.element(page.getByTestId('name')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTestId('rename')).toHaveFocus();
});

it('brings every tab of a long row into sight, by wheel or when it is chosen', async () => {
  function Tabs() {
    // Starts with the last tab, which lies outside the 200 pixels of the row, so the row has to
    // scroll on its first render.
    const [chosen, choose] = useState('9');
    const names = [...'0123456789'];
    return (
      <div ref={useTabRow(chosen)} role="tablist" style={{ display: 'flex', width: 200, overflowX: 'auto' }}>
        {names.map((name) => (
          <Button key={name} role="tab" aria-selected={name === chosen} onClick={() => choose(name)}>
            {name}
          </Button>
        ))}
      </div>
    );
  }
  root.render(<Tabs />);
  const row = page.getByRole('tablist');
  // Waits for that scrolling, and makes sure there is a way to go back.
  await vi.waitFor(() => expect(row.element().scrollLeft).toBeGreaterThan(100));
  // A vertical turn, as of an ordinary mouse wheel. It must be cancelable, or the row couldn't
  // claim it.
  const turn = () => new WheelEvent('wheel', { deltaY: -1000, bubbles: true, cancelable: true });
  // `dispatchEvent` returns false when a listener has prevented the default, so the row took the
  // turn for itself and the page won't scroll along.
  expect(row.element().dispatchEvent(turn())).toBe(false);
  // 1000 pixels back are more than the row has, so it stops at its beginning.
  expect(row.element().scrollLeft).toBe(0);
});
