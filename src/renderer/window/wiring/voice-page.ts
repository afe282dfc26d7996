/*
 * Builds the object through which the voice settings page reads and changes the preferences,
 * stores the key with the engine and calls the native side. Settings are read anew at each call,
 * so the page sees a change at once.
 */
import { report } from '../../../shared/report.ts';
import { api } from '../../base/api.ts';
import { native } from '../../base/native.ts';
import type { VoicePageHost } from '../../settings/voice/host.ts';
import { keySaved } from '../../voice/key.ts';
import type { Parts } from '../parts.ts';

/** How the page about the voice reaches the system. `refresh` draws what shows it again. */
export function voicePageHost(
  { preferences, settings }: Parts<'preferences' | 'settings'>,
  refresh = () => settings.refresh(),
): VoicePageHost {
  return {
    settings: () => preferences.current.voice,
    update: (patch) => preferences.update({ voice: patch }),
    keySaved,
    saveKey: async (key) => {
      // Null sends no `key` field at all, which differs from sending a key that is null.
      const reply = await api.request('voice.key.set', key === null ? {} : { key });
      // The text of the error, or undefined when the engine took the request.
      return 'err' in reply ? reply.err.msg : undefined;
    },
    check: () => native().voiceCheck(),
    models: () => native().voiceModels(),
    anywhere: () => native().anywhereLinux(),
    allowAnywhere: () => native().anywhereAllow(),
    copy: (text) => native().writeClipboard(text),
    polish: (request, models, thinking) => native().voicePolish(request, models, thinking),
    openExternal: (address) => void native().openExternal(address).catch(report),
    refresh,
  };
}
