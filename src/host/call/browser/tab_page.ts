/*
 * Builds the four helpers for one tab around a single `TabViewAdapter`, which the actor and the
 * files share, while the reader works on the bare page and its session.
 */
import type { ViewPort, ViewSessionPort } from '../../../platform/view_port';
import type { ElementNames } from './page/page_script';
import { PageActor } from './page_actor';
import { PageFiles } from './page_files';
import { PageReader } from './page_reader';
import { TabViewAdapter, type TabViewHooks } from './tab_view_adapter';

/** The page of one tab, with everything that can be done with it. */
export interface TabPage {
  view: TabViewAdapter;
  reader: PageReader;
  actor: PageActor;
  files: PageFiles;
}

export function createTabPage(
  session: ViewSessionPort,
  hooks: TabViewHooks,
  names: ElementNames,
  page: ViewPort,
): TabPage {
  const view = new TabViewAdapter(page, hooks);
  // The files need this same actor too, so it is made before them.
  const actor = new PageActor(view, names);
  const reader = new PageReader(page, session, names);
  return { view, actor, reader, files: new PageFiles(view, actor) };
}
