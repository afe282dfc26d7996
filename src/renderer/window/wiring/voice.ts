/*
 * Builds the voice hub from parts of the window. Settings and servers go in as functions, so the
 * hub gets the current ones at each call.
 */
import { byId } from '../../ui/element.ts';
import { VoiceHub } from '../../voice/hub.ts';
import type { Parts } from '../parts.ts';

export function voiceHub(app: Parts<'canvas' | 'preferences' | 'servers' | 'settings' | 'toasts'>): VoiceHub {
  return new VoiceHub({
    app: byId('app'),
    corner: byId('zoombar'),
    canvas: app.canvas,
    settings: () => app.preferences.current,
    servers: () => app.servers.servers,
    toast: (text) => app.toasts.show(text),
    openSettings: () => app.settings.open('voice'),
  });
}
