import { statSync } from 'node:fs';
import { isAbsolute, join, resolve } from 'node:path';
import type { Agent } from '../../shared/api/agent_records';
import { notFound, Refusal } from '../common/refusal';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';

export interface StoredMember {
  id: string;
  agentId: string;
  title: string;
  description: string;
  isLead: boolean;
}

export interface StoredTeam {
  id: string;
  spaceId: string;
  title: string;
  description: string;
  assetFolder: string;
  enabled: boolean;
  members: StoredMember[];
  /** The user has deleted it; the record stays until all that belongs to it is gone. */
  isDeleted?: boolean;
}

type Changes = Partial<Pick<StoredTeam, 'title' | 'description' | 'assetFolder' | 'enabled'>>;

/** Clients know these reasons by their words. */
function requireAssetFolder(path: string): string {
  const refuse = (reason: string) => new Refusal('invalid_argument', `assetFolder ${reason}`);
  if (path === '') throw refuse('is required');
  if (!isAbsolute(path)) throw refuse('must be an absolute path');
  if (!statSync(path, { throwIfNoEntry: false })?.isDirectory())
    throw refuse('must be an existing directory');
  return resolve(path);
}

export function requireLead(team: StoredTeam): StoredMember {
  const lead = team.members.find(({ isLead }) => isLead);
  if (lead) return lead;
  throw new Refusal('failed_precondition', {
    zh: '项目组还没有主理人。',
    en: 'The project group has no lead.',
  });
}

/** For everything that would begin new work in the group. Clients know this reason by its words, too. */
export function refuseWhileDisabled({ enabled }: StoredTeam): void {
  if (!enabled) throw new Refusal('failed_precondition', 'project group is disabled');
}

export class TeamStore {
  private readonly teams: JsonList<StoredTeam>;

  constructor(
    folder: string,
    /** Runs when a post has got another name and no other one has the old. */
    private readonly onPostRenamed: (team: StoredTeam, from: string, to: string) => void,
  ) {
    this.teams = new JsonList(join(folder, 'teams.json'), {
      noun: { zh: '项目组', en: 'Project group' },
      idOf: ({ id }) => id,
    });
  }

  list(spaceId: string): StoredTeam[] {
    return this.teams.items.filter((team) => team.spaceId === spaceId && !team.isDeleted);
  }

  /** Those whose deletion isn't finished. */
  listDeleted(): StoredTeam[] {
    return this.teams.items.filter(({ isDeleted }) => isDeleted);
  }

  find(teamId: string): StoredTeam | undefined {
    const team = this.teams.find(teamId);
    return team?.isDeleted ? undefined : team;
  }

  require(teamId: string): StoredTeam {
    return this.teams.require(teamId, ({ isDeleted }) => !isDeleted);
  }

  /** The group of a space in which an agent has its post. */
  findOfAgent(agentId: string, spaceId: string): StoredTeam | undefined {
    return this.list(spaceId).find(({ members }) => members.some((member) => member.agentId === agentId));
  }

  create(
    team: Pick<StoredTeam, 'spaceId' | 'title' | 'description' | 'assetFolder' | 'members'>,
  ): StoredTeam {
    const assetFolder = requireAssetFolder(team.assetFolder);
    return this.teams.put({ ...team, id: newId('team'), assetFolder, enabled: true });
  }

  change(team: StoredTeam, changes: Changes): StoredTeam {
    const { assetFolder } = changes;
    const folder = assetFolder === undefined ? {} : { assetFolder: requireAssetFolder(assetFolder) };
    return this.teams.put({ ...team, ...changes, ...folder });
  }

  /** Nobody finds it from here on. */
  markDeleted(team: StoredTeam): void {
    this.teams.put({ ...team, isDeleted: true });
  }

  remove({ id }: StoredTeam): void {
    this.teams.removeWhere((team) => team.id === id);
  }

  /** An agent has one post in a space. */
  addMember(team: StoredTeam, post: Omit<StoredMember, 'id' | 'isLead'>): StoredTeam {
    if (this.findOfAgent(post.agentId, team.spaceId)) {
      throw new Refusal('already_exists', 'agent already serves in a project group in this space');
    }
    const member = { ...post, id: newId('mbr'), isLead: false };
    return this.teams.put({ ...team, members: [...team.members, member] });
  }

  /** Posts that are called like their agents go on so; answers the groups that have such a post. */
  renameAgent({ id, name = '' }: Agent, from: string): StoredTeam[] {
    const isNamedAfter = ({ agentId, title }: StoredMember) => agentId === id && title === from;
    return this.teams.items
      .filter(({ members }) => members.some(isNamedAfter))
      .map((team) => {
        const members = team.members.map((member) =>
          isNamedAfter(member) ? { ...member, title: name } : member,
        );
        return this.putPosts(team, members);
      });
  }

  requireMember(team: StoredTeam, memberId: string): StoredMember {
    const member = team.members.find(({ id }) => id === memberId);
    if (!member) throw notFound({ zh: '成员', en: 'Member' }, memberId);
    return member;
  }

  changeMember(
    team: StoredTeam,
    memberId: string,
    changes: Partial<Pick<StoredMember, 'title' | 'description'>>,
  ): StoredTeam {
    const changed = this.requireMember(team, memberId);
    const members = team.members.map((member) => (member === changed ? { ...member, ...changes } : member));
    return this.putPosts(team, members);
  }

  private putPosts(team: StoredTeam, members: StoredMember[]): StoredTeam {
    const changed = this.teams.put({ ...team, members });
    team.members.forEach(({ title: from }, index) => {
      const to = members[index]?.title ?? from;
      const isGone = to !== '' && members.every(({ title }) => title !== from);
      if (isGone) followUp(() => this.onPostRenamed(changed, from, to));
    });
    return changed;
  }

  setLead(team: StoredTeam, memberId: string): StoredTeam {
    const lead = this.requireMember(team, memberId);
    const members = team.members.map((member) => ({ ...member, isLead: member === lead }));
    return this.teams.put({ ...team, members });
  }

  removeMember(team: StoredTeam, memberId: string): StoredTeam {
    const removed = this.requireMember(team, memberId);
    if (removed.isLead) {
      throw new Refusal('failed_precondition', {
        zh: '主理人不能移出，请先指定另一位主理人。',
        en: 'The lead stays until the group has another one.',
      });
    }
    return this.teams.put({ ...team, members: team.members.filter((member) => member !== removed) });
  }
}
