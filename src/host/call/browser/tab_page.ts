import type { ViewSessionPort } from '../../../platform/view_port';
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

export function createTabPage(session: ViewSessionPort, hooks: TabViewHooks): TabPage {
  const view = new TabViewAdapter(session.createView(), hooks);
  const actor = new PageActor(view);
  return { view, actor, reader: new PageReader(view.view, session), files: new PageFiles(view, actor) };
}
