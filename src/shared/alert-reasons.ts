// Why a card needs the person. The engine tells it in these words, and the window and the notices translate them.

type Translate = (text: string) => string;

const REASONS = [
  'Pediu permissão',
  'Perguntou',
  'Terminou',
  'Mensagem não enviada',
  'Parou: limite de uso',
  'Parou: conta ou login',
  'Parou: erro da API',
  'Parou no meio',
];

/** A reason that is not known shows as it came. */
export const reasonText = (reason: string, t: Translate): string => (REASONS.includes(reason) ? t(reason) : reason);

/** A notice begins with the reason; what follows is the agent's own text. */
export function localizedBody(body: string, t: Translate): string {
  const known = REASONS.find((reason) => body === reason || body.startsWith(`${reason}: `));
  return known ? t(known) + body.slice(known.length) : body;
}
