// Bytes on their way through a link that carries only text. Newer browsers turn them by themselves.

type Bytes = Uint8Array<ArrayBuffer>;
type Encoder = { toBase64?(): string };
type Decoder = { fromBase64?(text: string): Bytes };

export function encode(bytes: Uint8Array): string {
  const fast = (bytes as Encoder).toBase64?.();
  if (fast !== undefined) return fast;
  let text = '';
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(text);
}

export function decode(text: string): Bytes {
  return (
    (Uint8Array as unknown as Decoder).fromBase64?.(text) ?? Uint8Array.from(atob(text), (part) => part.charCodeAt(0))
  );
}
