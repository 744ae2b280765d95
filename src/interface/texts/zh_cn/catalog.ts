/*
 * Joins the Chinese texts of all areas into the reference catalog. The type of this object gives
 * `MessageKey`, so adding or renaming a text here changes which keys the compiler accepts.
 */
import { app } from './app';
import { browser } from './browser';
import { chat } from './chat';
import { common } from './common';
import { daemonCompanion } from './daemon_companion';
import { debugMode } from './debug_mode';
import { flow } from './flow';
import { gwt } from './gwt';
import { header } from './header';
import { localProjects } from './local_projects';
import { nav } from './nav';
import { pillars } from './pillars';
import { project } from './project';
import { settings } from './settings';
import { todo } from './todo';
import { workspaceEvents } from './workspace_events';
import { workspaceResources } from './workspace_resources';

/**
 * Each area stays a branch of its own, so its name begins the key, as in `header.refresh`.
 */
export const zhCn = {
  app,
  nav,
  pillars,
  workspaceEvents,
  flow,
  todo,
  gwt,
  header,
  workspaceResources,
  project,
  chat,
  settings,
  daemonCompanion,
  common,
  localProjects,
  browser,
  debugMode,
};
