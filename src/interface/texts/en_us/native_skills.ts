/*
 * English texts for uninstalling a skill; the question needs the skill's name, the confirmation
 * the folder it is removed from.
 */
import type { nativeSkills as reference } from '../zh_cn/native_skills';

export const nativeSkills: typeof reference = {
  isProtected: 'This skill is protected and can’t be removed',
  uninstall: 'Uninstall skill',
  uninstallTitle: 'Uninstall skill “{{name}}”?',
  uninstallConfirm: 'Remove this skill’s folder from {{root}}?',
};
