/*
 * Lets the user pick one of the given projects in a select and reports the chosen id through
 * `onChange`. It keeps no state: the caller owns `projectId`, and an id missing from the list
 * merely shows as no choice until another is picked.
 */
import type { Project } from '../../shared/api/project_records';
import { FormField } from '../design/form_field';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { useMessages } from '../texts/message_formatter';
import { projectOptionLabels } from './trigger_form';
import { useTriggerTexts } from './trigger_texts';

interface ProjectFieldProps {
  /**
   * An empty list disables the select; the hint about it waits for `isRead`, since before that
   * more may still come.
   */
  projects: readonly Project[];
  /** Whether it is known that there are no others. */
  isRead: boolean;
  projectId: string;
  testid: string;
  onChange(projectId: string): void;
}

/** The project whose sessions get the prompts. */
export function ProjectField({ projects, isRead, projectId, testid, onChange }: ProjectFieldProps) {
  const t = useMessages();
  const texts = useTriggerTexts();
  // A group that is gone leaves the choice open again.
  const isKnown = projects.some(({ id }) => id === projectId);
  // Runs parallel to `projects`, so the options look labels up by index.
  const labels = projectOptionLabels(projects, t('project.unknown'));
  return (
    <FormField label={t('triggers.selectProject')} hint={isRead && projects.length === 0 && texts.noGroups}>
      <Select value={isKnown ? projectId : ''} disabled={projects.length === 0} onValueChange={onChange}>
        <SelectTrigger testid={testid} placeholder={t('triggers.selectProject')} />
        <SelectContent>
          {projects.map((project, index) => (
            <SelectItem key={project.id} value={project.id}>
              {labels[index]}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </FormField>
  );
}
