import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import { inSystemLanguage } from '../common/language';
import type { SessionRecord } from '../sessions/session_records';
import type { AnswerParts } from './answer_parts';

const ABILITIES = `You answer inside a desktop application and write Markdown. Answer in the language of the user.
You have no tools here beyond the functions that are offered to you: you cannot read files, run commands, search the web or remind anybody. Say so when you are asked for something like it, and help with words.`;

const ABOUT_AGENT = `What follows is all that you could read of them; there is no function for that.
When you are told to reflect, write all that you say and keep in ${inSystemLanguage({ zh: 'Chinese', en: 'English' })}, whatever the language of the instruction.`;

/** More would leave small models no room for the conversation. */
const MOST_MEMORIES = 100;

const section = (title: string, text = ''): string[] =>
  text.trim() === '' ? [] : [`## ${title}\n\n${text.trim()}`];

/** Who the agent is, as the user has written it down. */
function describeAgent(daemon: AnswerParts, agentId: string): string[] {
  if (!daemon.agents.has(agentId)) return [];
  const { name, signature, desiredWork, systemPrompt, roleModels = [] } = daemon.agents.require(agentId);
  const memories = daemon.agents.memoriesOf(agentId).slice(-MOST_MEMORIES);
  return [
    `# Your profile and memory\n\n${ABOUT_AGENT}`,
    ...section('Your name', name),
    ...section('Your persona', systemPrompt),
    ...section('Your motto', signature),
    ...section('The work that you aspire to', desiredWork),
    ...section('Your role models', roleModels.join(', ')),
    ...section(
      'Your memories',
      memories.map(({ id, tier, content }) => `- ${id} (${tier}): ${content}`).join('\n'),
    ),
  ];
}

/** The group that the session belongs to, the post in it, and what its members are always to know. */
function describeGroup(daemon: AnswerParts, session: SessionRecord): string[] {
  const team = daemon.teams.find(daemon.teamSessions.teamIdOf(session) ?? '');
  if (!team) return [];
  const member = team.members.find(({ agentId }) => agentId === session.projectId);
  const isMeantFor = (role: string) => role.trim().toLowerCase() === member?.title.trim().toLowerCase();
  const documents = daemon.knowledge
    .list(team.id)
    .filter(({ loadMode, status }) => loadMode === 'always' && status === 'active')
    .filter(({ roleScope }) => !roleScope || isMeantFor(roleScope));
  return [
    ...section('Your project group', [team.title, team.description].join('\n\n')),
    ...section('Your post in it', [member?.title, member?.description].join('\n\n')),
    ...documents.flatMap(({ title, contentMd }) => section(title ?? 'Knowledge', contentMd)),
  ];
}

/** What a model is told before the conversation begins. */
export function describeTask(daemon: AnswerParts, session: SessionRecord): string {
  const role = session.projectId === ASSISTANT_PROJECT_ID ? ['You are the assistant of the user.'] : [];
  const about = [
    ...role,
    ABILITIES,
    ...describeAgent(daemon, session.projectId),
    ...describeGroup(daemon, session),
  ];
  return about.join('\n\n');
}
