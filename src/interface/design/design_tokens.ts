// The names of the sizes in tokens.css, by the utility classes that take them.

const names = (text: string): string[] => text.trim().split(/\s+/);

/**
 * Each list is split at whitespace, so line breaks and indentation inside a template only separate
 * names: 'modal tooltip' becomes ['modal', 'tooltip']. A name is written without its utility
 * prefix, as in panel for gap-panel.
 */
export const designTokens = {
  spacing: names(
    `none sidebar sidebar-collapsed settings-nav settings-nav-rail files files-panel-flex preset
     work-nav agent-list sidebar-secondary role-drawer drawer-inset task-node capability-card
     citation-popover provider-card-min provider-card-max qr-code app-min traffic-light drawer-action
     agent-work agent-settings agent-content composer textarea textarea-compact editor-sm empty-sm
     empty-md image-preview settings-radio card-bind task-card-min header-h control-xs control-sm
     control-md control-lg control-xl control-inline field-icon icon-2xs icon-xs icon-sm icon-md
     icon-lg icon-xl icon-hero avatar-sm avatar-md panel panel-header card card-compact card-pad-sm
     notice-p dialog-pad dialog-footer layout-pad pill-px pill-py tag-py badge-inset empty-y empty-y-lg panel-gap
     card-gap section-gap item-gap item-gap-sm item-gap-xs micro stack control-tight form section hero
     caret hairline dot switch-thumb switch-thumb-offset switch-thumb-sm switch-thumb-offset-sm
     dialog-viewport dialog-viewport-w card-padding spotlight-spread mouse-x mouse-y panel-hint-max
     media-preview-max`,
  ),
  container: names(`chat chat-user dialog content content-wide prose wide compact settings onboarding`),
};

/**
 * The keys are CSS properties, and a name counts just for the lists it stands in. DialogContent,
 * for example, takes w-dialog-viewport from width, max-w-dialog from max-width and
 * max-h-dialog-viewport from max-height, so a size used for several properties has to be entered
 * under each. The entry 7 is the string '7', not a number.
 */
export const sizeTokens = {
  width: names(
    `none sidebar sidebar-collapsed files settings-nav settings-nav-rail preset files-flex caret
     hairline icon-container-sm switch switch-sm menu resize-handle resize-line-active dialog-viewport
     dialog-viewport-w avatar-xl`,
  ),
  'min-width': names(`none app menu-sm menu`),
  'max-width': names(
    `preset dialog prose compact settings content content-wide dialog-viewport dialog-viewport-w field`,
  ),
  height: names(
    `7 none header-h control-xs control-sm control-md control-lg control-xl caret hairline progress
     chart icon-container-sm switch switch-sm avatar-xl`,
  ),
  'min-height': names(
    `none composer textarea empty-sm empty-md settings-radio control-xs control-sm control-md
     control-lg control-xl textarea-compact editor-sm card-bind`,
  ),
  'max-height': names(
    `empty-md image-preview empty-sm compact-list settings-list dialog-list drawer-list tool-output dialog-viewport`,
  ),
};

/**
 * These follow the slash of a colour or the opacity prefix, as in bg-overlay/half and
 * opacity-opaque.
 */
export const opacitySteps = names(
  `faint hint tint wash veil subtle dim soft-line shade caution half emphasis strong dense frost
   near-solid opaque`,
);

/**
 * Dialogs and menus share z-modal; between two elements of one layer the later in the document
 * lies on top.
 */
export const stackingLayers = names('modal tooltip');
