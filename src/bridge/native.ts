// `kestNative`: each function sends, asks or subscribes on one channel of the main process.
import type { KestNative } from '../shared/bridge.ts';
import { encode } from './base64.ts';
import { asks, hears, tells } from './channels.ts';
import type { PageKeymap } from './keys.ts';
import { filePath, say } from './link.ts';
import { portalFunctions } from './portals.ts';

/**
 * The return type gives each entry its signature: `asks`, `tells` and `hears` take their `F` from
 * it and cast to it. The compiler therefore checks names and arguments, but not the channel
 * strings, so a misspelt channel still compiles. An `asks` entry returns a promise that the answer
 * settles, a `tells` entry expects no answer, and a `hears` entry returns the function that ends
 * the subscription.
 */
export function makeNative(keymap: PageKeymap): KestNative {
  // Arguments travel as one JSON array: the first question, if it were `request('a', 1)`, would go
  // out as `["ask",1,"engine:request",["a",1]]`. An `undefined` among them arrives as `null`.
  // Pushes need not come from the main process: `onAction` also hears what the key watcher pushes
  // on `app:action` inside the page.
  return {
    status: asks('engine:status'),
    request: asks('engine:request'),
    attach: asks('terminal:attach'),
    info: asks('app:info'),

    readClipboard: asks('clipboard:read'),
    readSelectionClipboard: asks('clipboard:readSelection'),
    writeFilesClipboard: asks('clipboard:writeFiles'),
    clipboardFiles: asks('clipboard:files'),
    lookURL: asks('app:lookURL'),
    clipboardPayload: asks('clipboard:payload'),
    pathForFile: filePath,
    writeClipboard: tells('clipboard:write'),
    writeNodesClipboard: asks('clipboard:writeNodes'),
    readNodesClipboard: asks('clipboard:readNodes'),

    editors: asks('editors:list'),
    openInEditor: asks('editors:open'),

    revealServerSecret: asks('secrets:reveal'),
    copyServerSecret: asks('secrets:copy'),
    onSecretsHide: hears('secrets:hide'),
    setAgentAccountKey: asks('accounts:setKey'),

    windowState: asks('app:window'),
    setBadge: tells('app:badge'),
    onStatus: hears('engine:status'),
    onEvent: hears('engine:event'),
    onAction: hears('app:action'),
    onWindow: hears('app:window'),
    onGoto: hears('app:goto'),

    settings: asks('settings:get'),
    setSettings: asks('settings:set'),
    onSettings: hears('settings:changed'),
    reload: asks('app:reload'),

    openExternal: asks('app:openExternal'),
    openPath: asks('app:openPath'),
    showInFolder: asks('app:showInFolder'),
    pickFiles: asks('chat:pick'),
    fitChatImage: asks('chat:fitImage'),
    pickKeyFile: asks('dialog:keyFile'),

    focusSettings: asks('settings:focus'),
    windowAction: tells('window:action'),
    // Answered in the page by the keymap that decides its keys, which tells the main process only
    // if its state has changed. Anything but `true` turns the mode off.
    setTabsMode: (on) => keymap.setTabs(on === true),
    editInPage: asks('clipboard:inPage'),
    portalClick: asks('portal:click'),

    openAttachment: asks('attachments:open'),
    revealAttachment: asks('attachments:reveal'),
    pickAttachments: asks('attachments:pick'),
    savePasted: asks('attachments:save'),
    canvasClipboard: asks('attachments:clipboard'),

    awakeStatus: asks('awake:status'),
    onAwake: hears('awake:status'),
    testAwake: asks('awake:test'),

    beep: tells('app:beep'),
    onCloseNotice: hears('app:closeNotice'),
    closeNoticeAnswer: tells('app:closeNoticeAnswer'),
    onNewBuild: hears('app:newBuild'),
    newBuildAnswer: tells('app:newBuildAnswer'),

    voiceOpen: asks('voice:open'),
    // Written out because the samples must become text first: JSON would turn a byte array into an
    // object with a key for each byte. In base64, 3000 bytes take 4000 characters. The message has
    // the same form as one from `tells`, and nothing is waited for.
    voiceAudio: (id, pcm) => say('tell', 'voice:audio', [id, encode(pcm)]),
    voiceFinish: asks('voice:finish'),
    voiceClose: tells('voice:close'),
    onVoiceEvent: hears('voice:event'),
    onVoiceClosed: hears('voice:closed'),
    voicePolish: asks('voice:polish'),
    voiceCheck: asks('voice:check'),
    voiceModels: asks('voice:models'),
    voiceMic: asks('voice:mic'),
    voiceMicSettings: asks('voice:micSettings'),

    onAnywhere: hears('anywhere:event'),
    anywherePhrase: asks('anywhere:phrase'),
    anywhereReplace: asks('anywhere:replace'),
    anywhereDeliver: asks('anywhere:deliver'),
    anywhereReturn: asks('anywhere:return'),
    anywherePicture: tells('anywhere:picture'),
    anywhereClose: tells('anywhere:close'),
    anywhereFront: tells('anywhere:front'),
    anywhereLinux: asks('anywhere:linux'),
    anywhereAllow: asks('anywhere:allow'),
    ...portalFunctions(),
  };
}
