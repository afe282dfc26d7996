// The functions of `kestNative` that web pages in cards need.
import type { PortalNative } from '../shared/portal-bridge.ts';
import { asks, hears, tells } from './channels.ts';

/**
 * Binds each function that the page calls to its channel, with `hears` for the names that begin
 * with `on` and `asks` or `tells` for the rest. A name does not always give its channel:
 * `portalSiteCookies` goes by `portal:cookies`, so look it up here before renaming either. The
 * same holds for the direction, which the channel's string does not show. The return type makes
 * the compiler report an entry that `PortalNative` requires and this object lacks.
 */
export const portalFunctions = (): PortalNative => ({
  portalOpen: asks('portal:open'),
  portalClose: tells('portal:close'),
  portalGo: asks('portal:go'),
  portalView: tells('portal:view'),
  portalAskAgain: tells('portal:askAgain'),
  portalTab: tells('portal:tab'),
  portalInput: asks('portal:input'),
  portalKeyboard: tells('portal:keyboard'),
  portalEdit: asks('portal:edit'),
  portalFind: asks('portal:find'),
  portalChosen: tells('portal:chosen'),
  portalCopyImage: asks('portal:copyImage'),
  portalCapture: asks('portal:capture'),
  portalForget: asks('portal:forget'),
  portalMoveCookies: asks('portal:moveCookies'),
  portalPermissionAnswer: tells('portal:permissionAnswer'),
  portalRemember: tells('portal:remember'),
  portalShowDownload: asks('portal:showDownload'),
  portalDialogAnswer: tells('portal:dialogAnswer'),
  portalNotify: tells('portal:notify'),
  portalWhatsAppTestHost: asks('portal:waTestHost'),

  portalAgentScript: asks('portal:agentScript'),
  portalShot: asks('portal:shot'),
  portalTabs: asks('portal:tabs'),
  portalSiteCookies: asks('portal:cookies'),
  portalNetwork: asks('portal:network'),
  portalConsole: asks('portal:console'),

  onPortalState: hears('portal:state'),
  onPortalSign: hears('portal:sign'),
  onPortalGone: hears('portal:gone'),
  onPortalPermission: hears('portal:permission'),
  onPortalDownload: hears('portal:download'),
  onPortalDialog: hears('portal:dialog'),
  onPortalMoot: hears('portal:moot'),
  onPortalNotificationClick: hears('portal:notificationClick'),
});
