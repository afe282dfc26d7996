// The person's key of the speech service. It is all that the engine has to do with the voice: sound and texts never come
// here. Pages may store the key and ask whether there is one; only the main process may read it.
import { report } from '../shared/report.ts';
import { withDefault } from '../shared/record.ts';
import { ProtocolError, str } from '../shared/validate.ts';
import { method, noParams, params, told, type EngineArea } from './method.ts';
import type { Vault } from './vault/index.ts';

const OWNER = 'voice';
const KIND = 'key';

function keyText(value: unknown, path: string): string {
  const key = str(value, path).trim();
  if (!key) throw new ProtocolError(`${path}: esperava uma chave`);
  return key;
}

export function voiceArea(vault: Vault): EngineArea {
  const remove = async (): Promise<void> => {
    try {
      await vault.remove(OWNER);
    } catch (error) {
      report(error);
      throw told('refused', 'O cofre do sistema não apagou a chave.');
    }
  };
  return {
    features: ['voice'],
    methods: {
      'voice.key': method(noParams, () => ({ saved: vault.kinds(OWNER).includes(KIND) })),
      'voice.key.get': method(noParams, async () => ({ key: (await vault.get(OWNER, KIND)) ?? undefined })),
      'voice.key.set': method(params({ key: withDefault(keyText, null) }), async ({ key }) => {
        await (key === null ? remove() : vault.set(OWNER, KIND, key));
        return {};
      }),
    },
  };
}
