/** The card that shows the title and the address of a tab above the active tab's page. */
export const TAB_TOOLTIP_HTML = `<style>
  #__tab_tip { box-sizing: border-box; width: max-content; max-width: 380px; padding: 8px 12px; border-radius: 8px;
    background: #14181f; color: #f2f4f7; font: 12px/1.45 system-ui, sans-serif; box-shadow: 0 4px 16px rgb(0 0 0 / 35%); }
  #__tab_tip_title { display: -webkit-box; overflow: hidden; -webkit-box-orient: vertical; -webkit-line-clamp: 2;
    overflow-wrap: anywhere; }
  #__tab_tip_url { overflow: hidden; color: #a5adba; font-size: 11px; text-overflow: ellipsis; white-space: nowrap; }
</style>
<div id="__tab_tip"><div id="__tab_tip_title"></div><div id="__tab_tip_url"></div></div>`;
