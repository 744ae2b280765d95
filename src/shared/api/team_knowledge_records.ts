interface KnowledgeContent {
  kind?: string;
  loadMode?: string;
  title?: string;
  triggerSummary?: string;
  contentMd?: string;
}

/** A document on which the agents of a project group draw. */
export interface TeamKnowledgeDoc extends KnowledgeContent {
  docId: string;
  /** The role it is meant for; null for the whole group. */
  roleScope?: string | null;
  tags?: string[];
  status?: string;
  currentVersion?: number;
  updatedAtMs?: number;
  hitCount?: number;
  lastOrigin?: string;
  sourceGoalIds?: string[];
}

export interface TeamKnowledgeVersion extends KnowledgeContent {
  version: number;
  createdAtMs?: number;
  origin?: string;
  rolledBackFromVersion?: number;
  changeSummary?: string;
  sourceGoalId?: string;
}

/** An attempt of the daemon to make a document out of a finished goal. */
export interface KnowledgeDistillRun {
  runId: string;
  status?: string;
  reason?: string;
  goalId?: string;
  docId?: string;
}

export interface KnowledgeListInput {
  teamId: string;
  kind?: string;
  status?: string;
  loadMode?: string;
  q?: string;
}

export interface KnowledgeList {
  docs: TeamKnowledgeDoc[];
  distillRuns: KnowledgeDistillRun[];
}

export interface KnowledgeDocReference {
  teamId: string;
  docId: string;
}

export interface KnowledgeDocAnswer {
  doc: TeamKnowledgeDoc;
  versions: TeamKnowledgeVersion[];
}

export interface KnowledgeCreateInput {
  teamId: string;
  kind: string;
  loadMode: string;
  title: string;
  triggerSummary: string;
  roleScope: string | null;
  tags: string[];
  contentMd: string;
  changeSummary?: string;
}

/** Refused as a conflict when the document has another version by now. */
export type KnowledgeUpdateInput = KnowledgeDocReference &
  Partial<KnowledgeCreateInput> & { expectedVersion?: number };

export interface KnowledgeRollbackInput extends KnowledgeDocReference {
  targetVersion: number;
  reason?: string;
}

export interface KnowledgeStatusInput extends KnowledgeDocReference {
  status: 'active' | 'archived';
}
