/*
 * Joins the English texts of all areas into one catalog with the shape of the Chinese one. Each
 * area has a module of its own, and this object adds no wording itself. The Chinese catalog is
 * imported as a type alone, so loading the English one doesn't load it too.
 */
import type { zhCn } from '../zh_cn/catalog';
import { app } from './app';
import { browser } from './browser';
import { browserSession } from './browser_session';
import { browserTabs } from './browser_tabs';
import { capabilities } from './capabilities';
import { chat } from './chat';
import { common } from './common';
import { daemonAssistant } from './daemon_assistant';
import { daemonCompanion } from './daemon_companion';
import { debugMode } from './debug_mode';
import { detailConfig } from './detail_config';
import { extensions } from './extensions';
import { files } from './files';
import { flow } from './flow';
import { gwt } from './gwt';
import { header } from './header';
import { inlineConfig } from './inline_config';
import { localProjects } from './local_projects';
import { mcp } from './mcp';
import { nativeSkills } from './native_skills';
import { nav } from './nav';
import { oauth } from './oauth';
import { pillars } from './pillars';
import { project } from './project';
import { provider } from './provider';
import { settings } from './settings';
import { squad } from './squad';
import { team } from './team';
import { todo } from './todo';
import { triggers } from './triggers';
import { work } from './work';
import { workspaceEvents } from './workspace_events';
import { workspaceResources } from './workspace_resources';

/**
 * The shorthand makes the name of each import the first part of the path to its texts, so renaming
 * one moves all texts below it. A new area needs its import and its entry here; the type reports
 * an entry that `zhCn` has and this lacks.
 */
export const enUs: typeof zhCn = {
  app,
  nav,
  pillars,
  workspaceEvents,
  flow,
  todo,
  gwt,
  header,
  settings,
  workspaceResources,
  project,
  chat,
  team,
  extensions,
  daemonAssistant,
  files,
  triggers,
  daemonCompanion,
  common,
  localProjects,
  nativeSkills,
  browserSession,
  browser,
  browserTabs,
  debugMode,
  squad,
  capabilities,
  inlineConfig,
  provider,
  detailConfig,
  oauth,
  mcp,
  work,
};
