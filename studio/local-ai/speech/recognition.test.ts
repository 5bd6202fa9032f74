/*
 * Checks the way from a model's output to timed words without loading a real model. It covers the
 * timing of words, the Recognizer, and Parakeet's vocabulary and decoding. The Recognizer gets a
 * hand-made port and model: tests push chunks through the port's onmessage and read the answers
 * that were collected.
 */
import { describe, expect, it, vi } from 'vitest'
import type { MonoChunk } from '@/audio/decode/mono-samples'
import { decodeTokens, wordsOfTokens } from './parakeet-decoding'
import { readParakeetVocabulary } from './parakeet-vocabulary'
import { type HearingModel, Recognizer } from './recognizer'
import type { RecognizerAnswer } from './recognizer-messages'
import { normaliseWordTimes, type WordChunk } from './word-times'

/**
 * A time that is left out becomes null, which is how a chunk says that it is not known.
 */
const word = (text: string, start?: number | null, end?: number | null): WordChunk => ({
  text,
  timestamp: [start ?? null, end ?? null],
})

// Times count from the start of a chunk that lasts 10 seconds. A word without an end runs to the
// next word, or for 0.3 seconds when that one is far off or missing. What lies past the chunk is
// pulled back inside, as with the word at 11 that ends up from 9.94 to 10.
it.each<[string, WordChunk[], [number, number][]]>([
  ['as given', [word(' a', 0.2, 0.5)], [[0.2, 0.5]]],
  [
    'from the end alone, after the word before',
    [word('a', 0, 1), word('b', null, 1.1)],
    [
      [0, 1],
      [1, 1.1],
    ],
  ],
  [
    'after the word before when nothing is told',
    [word('a', 0, 1), word('b')],
    [
      [0, 1],
      [1, 1.3],
    ],
  ],
  [
    'up to the next word',
    [word('a', 1), word('b', 1.2, 2)],
    [
      [1, 1.2],
      [1.2, 2],
    ],
  ],
  [
    'not through a pause',
    [word('a', 1), word('b', 8, 9)],
    [
      [1, 1.3],
      [8, 9],
    ],
  ],
  [
    'inside the chunk',
    [word('a', 9.9, 12), word('b', 11, 11)],
    [
      [9.9, 10],
      [9.94, 10],
    ],
  ],
  [
    'without blanks, which take no time',
    [word('a', 0, 1), word(' ', 4, 5), word('b')],
    [
      [0, 1],
      [1, 1.3],
    ],
  ],
])('words are timed %s', (_, chunks, expected) => {
  // The chunk starts at 100 so that a lost offset would show. Taking it off again leaves rounding
  // errors, hence the comparison to six digits.
  const times = normaliseWordTimes(chunks, 100, 10).map(({ start, end }) => [start - 100, end - 100])
  expect(times).toEqual(expected.map((pair) => pair.map((time) => expect.closeTo(time, 6))))
})

describe('a recogniser', () => {
  // The Recognizer works out the duration from the number of samples, so 0 seconds makes an empty
  // chunk that only marks the end.
  const chunk = (timestamp: number, seconds: number, isLast = false): MonoChunk => ({
    samples: new Float32Array(seconds * 16_000),
    timestamp,
    isLast,
  })
  const settings = { modelId: 'stand-in', range: { start: 0, end: 20 } }

  async function start(hear: HearingModel['hear'], load = async () => ({ hear })) {
    const answers: RecognizerAnswer[] = []
    const recognizer = new Recognizer(load, (answer) => answers.push(answer))
    // The empty handler is replaced when the Recognizer takes the port, so send must look it up at
    // each call.
    const port = { postMessage: vi.fn(), onmessage: (_: { data: MonoChunk }) => {} }
    await recognizer.take({ type: 'port', port: port as unknown as MessagePort })
    // Not awaited, so that a test can send chunks while the model loads. The queue is emptied
    // before take returns its promise, so chunks sent afterwards are kept.
    const loading = recognizer.take({ type: 'init', ...settings })
    const send = (...chunks: MonoChunk[]) => {
      for (const data of chunks) port.onmessage({ data })
    }
    const texts = () => answers.flatMap((answer) => (answer.type === 'segment' ? answer.segment.text : []))
    const isDone = () => vi.waitFor(() => expect(answers.at(-1)?.type).toBe('done'))
    return { answers, recognizer, port, loading, send, texts, isDone }
  }

  it('hears chunks one at a time, in source time, and a word at their border once', async () => {
    let running = 0
    const heard = [
      [word(' one', 9, 9.5), word(' two', 9.6, 10)],
      [word(' Two', 0, 0.3), word(' three', 0.4, 1)],
      [],
    ]
    const { answers, port, send, texts, isDone } = await start(async () => {
      // An overlapping call would count to 2 and throw; the Recognizer would then answer with an
      // error, and done would never come.
      expect(++running).toBe(1)
      // Gives an overlapping call the chance to begin before the count goes down again.
      await Promise.resolve()
      running--
      return heard.shift()!
    })
    send(chunk(0, 10), chunk(10, 5), chunk(15, 5), chunk(20, 0, true))
    await isDone()
    // " Two" starts at 10 in source time, just where " two" ended, and is dropped as the same
    // word. The third chunk hears nothing and makes no segment.
    expect(texts()).toEqual([' one two', ' three'])
    expect(answers).toContainEqual(
      expect.objectContaining({ segment: expect.objectContaining({ start: 10.4, end: 11 }) }),
    )
    expect(answers.at(-2)).toEqual({ type: 'progress', event: { stage: 'transcribing', progress: 1 } })
    // Three chunks wait behind the first once that is taken, whether the model had loaded before
    // they were sent or not.
    expect(port.postMessage.mock.calls.flat()).toContain(3)
  })

  it('starts no chunk while it is paused', async () => {
    const hear = vi.fn(async () => [word('a', 0, 1)])
    const { recognizer, loading, send, isDone } = await start(hear)
    // With the model loaded, the pause alone can be what holds the chunk back.
    await loading
    await recognizer.take({ type: 'pause' })
    send(chunk(0, 5, true))
    // Can be checked at once, because without the pause hear would be called before send returns.
    expect(hear).not.toHaveBeenCalled()
    await recognizer.take({ type: 'resume' })
    await isDone()
    expect(hear).toHaveBeenCalledOnce()
  })

  // The last value is the expected isModelUnavailable. A failed load sets it whatever the message;
  // a failure while hearing sets it only when the message speaks of memory, as "Failed to
  // allocate" does.
  it.each([
    ['cannot be loaded', async () => Promise.reject(new Error('offline')), true],
    ['has no room', async () => ({ hear: () => Promise.reject(new Error('Failed to allocate')) }), true],
    ['fails at a sound', async () => ({ hear: () => Promise.reject(new Error('bad shape')) }), false],
  ])('tells apart a model that %s', async (_, load, isModelUnavailable) => {
    const { answers, send } = await start(async () => [], load)
    send(chunk(0, 5, true))
    await vi.waitFor(() => expect(answers.at(-1)).toMatchObject({ type: 'error', isModelUnavailable }))
  })
})

describe('Parakeet', () => {
  // Holds a Windows line end, a line without an id and empty lines. The lines without an id are
  // skipped, which leaves six tokens with the ids 0 to 5.
  const vocabulary = readParakeetVocabulary('▁hel 0\r\nlo 1\n, 2\n▁you 3\nbroken\n\n<unk> 4\n<blk> 5\n')

  it('reads its vocabulary', () => {
    expect(vocabulary).toMatchObject({ vocabSize: 6, blankIdx: 5 })
    expect(vocabulary.idToToken.get(0)).toBe(' hel')
    expect(() => readParakeetVocabulary('▁the 42')).toThrow('Parakeet vocab is missing the <blk> token')
  })

  it('goes on in the sound as the model tells, and joins tokens to words', async () => {
    /** What is likeliest at each call: a token and how far to go on. */
    const said = [
      [5, 2],
      [0, 1],
      [1, 0],
      [2, 4],
      [5, 0],
      [3, 3],
    ]
    const frames: number[] = []
    const tokens = await decodeTokens(12, vocabulary, async (frame) => {
      frames.push(frame)
      const [token, step] = said.shift() ?? [5, 4]
      // Six scores for the tokens, followed by five for the steps of 0 to 4 frames.
      const scores = new Float32Array(6 + 5)
      scores[token!] = 1
      scores[6 + step!] = 1
      return { scores, accept() {} }
    })
    // Frame 3 comes twice because "lo" has a step of 0. The blank at 7 also has a step of 0 but is
    // moved on by 1, as it would otherwise repeat without end. From 11 the fallback step of 4
    // passes the 12 frames and ends the loop.
    expect(frames).toEqual([0, 2, 3, 3, 7, 8, 11])
    // A frame lasts 0.08 seconds. " hel" begins at frame 2, so at 0.16; "lo" at frame 3 counts as
    // one frame long and ends at 0.32; the comma adds no time.
    expect(wordsOfTokens(tokens, vocabulary)).toEqual([
      { text: ' hello,', timestamp: [expect.closeTo(0.16), expect.closeTo(0.32)] },
      { text: ' you', timestamp: [expect.closeTo(0.64), expect.closeTo(0.88)] },
    ])
  })
})
