/**
 * Chinese texts for uninstalling a skill, with its name and folder as placeholders.
 */
export const nativeSkills = {
  isProtected: '此技能受保护，无法移除',
  uninstall: '卸载技能',
  uninstallTitle: '卸载技能「{{name}}」？',
  uninstallConfirm: '确定从 {{root}} 中移除该技能目录？',
};
