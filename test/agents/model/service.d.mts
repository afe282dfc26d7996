export interface ModelService {
  readonly url: string;
  /** What the model was asked, and the step that it answered with. */
  readonly asked: readonly { readonly model: string; readonly said: string; readonly step: readonly unknown[] }[];
  close(): void;
}

export function serve(options?: { port?: number; log?: (line: string) => void }): Promise<ModelService>;
