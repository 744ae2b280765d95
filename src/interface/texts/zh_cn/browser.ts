/**
 * Chinese texts for the browser relay: the states of its connection, the attached tabs, and what
 * is reported after detaching one.
 */
export const browser = {
  relay: {
    driverBadge: '日常浏览器 Relay',
    statusConnected: 'Relay 已连接',
    statusListening: 'Relay 等待扩展',
    statusOffline: 'Relay 未连接',
    noBrowsers: '暂无已接入浏览器',
    noAttachedTabs: '尚未附着标签页',
    switchTabTitle: '点击切换到该附着标签页',
    detachTab: '断开附着',
    detachAll: '全部断开',
    openSettings: 'Relay 配置',
    debuggingBannerHint: '附着中（浏览器顶部可见调试横幅）',
    toastDetached: '已断开标签页附着',
    toastDetachFailed: '断开标签页附着失败',
  },
};
