import { expect, test } from 'vitest';
import { TranscriptAssembler } from './transcript.ts';

const heard = (finals: string[], interim = ''): TranscriptAssembler => {
  const transcript = new TranscriptAssembler();
  for (const text of finals) transcript.apply({ kind: 'final', text });
  transcript.apply({ kind: 'interim', text: interim });
  return transcript;
};

test('phrases are joined by one blank, and the one still heard is no part of what is settled', () => {
  const transcript = heard(['um ', ' \u0085', 'dois'], ' três ');
  expect([transcript.text, transcript.committed]).toEqual(['um dois três', 'um dois']);
  transcript.apply({ kind: 'final', text: ' ' });
  expect([transcript.text, transcript.finals]).toEqual(['um dois', ['um', 'dois']]);
  expect(heard([], '  ').isEmpty).toBe(true);
});

test.each<[what: string, end: (transcript: TranscriptAssembler) => void, finals: string[]]>([
  ['counts as heard so far', (said) => said.commitInterim(), ['um', 'dois']],
  ['is dropped', (said) => said.dropInterim(), ['um']],
  ['is forgotten with the rest', (said) => said.reset(), []],
])('at the end the last phrase %s', (_what, end, finals) => {
  const transcript = heard(['um'], ' dois ');
  end(transcript);
  expect([transcript.finals, transcript.interim]).toEqual([finals, '']);
});

test('the final text of a phrase that was taken early stands in its place', () => {
  const transcript = heard(['um', 'dos']);
  transcript.replaceLastFinal(' dois. ');
  transcript.replaceLastFinal(' ');
  expect(transcript.committed).toBe('um dois.');
  const empty = heard([]);
  empty.replaceLastFinal('um');
  expect(empty.committed).toBe('um');
});
