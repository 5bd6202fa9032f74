/*
 * Checks how a token is chosen from scores: by sampling within limits, by the largest score after
 * a penalty, and by the settings that decide between the two. Where chance plays a part
 * `Math.random` is replaced, and the original returns after each test.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { SpeechProfile } from './profile'
import type { GenerationDefaults, TtsManifest } from './records'
import {
  applyRepetitionPenalty,
  argmax,
  argmaxWithRepetitionPenalty,
  drawClampedRandomU,
  normalizeSampleMode,
  resolveGenerationDefaults,
  sampleAssistantTextToken,
  sampleFromScores,
} from './token-sampling'

const profile = new SpeechProfile()
const DEFAULTS = { do_sample: true, text_temperature: 1, text_top_k: 1, text_top_p: 1 } as GenerationDefaults

afterEach(() => vi.restoreAllMocks())

/** The tokens that any draw may choose. */
function reachableTokens(scores: readonly number[], settings: { topK?: number; topP?: number }): number[] {
  const draw = vi.spyOn(Math, 'random')
  // The draws run from 0 to 0.99 in steps of 0.01, fine enough to hit the smallest share used
  // here, 0.1.
  const tokens = Array.from({ length: 100 }, (_, index) => {
    draw.mockReturnValue(index / 100)
    const all = { doSample: true, temperature: 1, topK: 0, topP: 1, ...settings }
    return sampleFromScores(Float32Array.from(scores), all, profile, 'sampling')
  })
  return [...new Set(tokens)].sort()
}

describe('sampling', () => {
  // Logarithms of shares that add up to 1, so a softmax at temperature 1 gives the shares back.
  // With `topP` 0.5 the 0.6 of token 1 is enough; with 0.7 token 0 is needed too. A limit of 0 or
  // NaN limits nothing.
  const scores = [0.3, 0.6, 0.1].map(Math.log)

  it.each([
    [{}, [0, 1, 2]],
    [{ topP: 0.5 }, [1]],
    [{ topP: 0.7 }, [0, 1]],
    [{ topP: 0 }, [0, 1, 2]],
    [{ topK: 1 }, [1]],
    [{ topK: 3 }, [0, 1, 2]],
    [{ topK: Number.NaN }, [0, 1, 2]],
  ])('with %j may choose %j', (settings, tokens) => {
    expect(reachableTokens(scores, settings)).toEqual(tokens)
  })

  it('keeps all that are as good as the last one kept', () => {
    // The one place goes to a score of 3, and the other 3 ties with it.
    expect(reachableTokens([1, 3, 3], { topK: 1 })).toEqual([1, 2])
  })

  it('needs a temperature', () => {
    const settings = { doSample: true, temperature: 0, topK: 0, topP: 1 }
    const sample = () => sampleFromScores(Float32Array.of(1), settings, profile, 'sampling')
    expect(sample).toThrow('temperature must be positive when doSample=true')
  })
})

it('takes the first of the largest, after the penalty for what came before', () => {
  expect(argmax([1, 3, 3])).toBe(1)
  const scores = Float32Array.of(2.5, -1, 2.25)
  // A positive score is divided, 2.5 / 1.25 = 2, and a negative one multiplied, so both get worse.
  // Token 9 lies outside the scores and is passed over.
  expect([...applyRepetitionPenalty(scores, new Set([0, 1, 9]), 1.25, profile)]).toEqual([2, -1.25, 2.25])
  expect(applyRepetitionPenalty(scores, new Set([0]), 1, profile)).toBe(scores)
  expect(argmaxWithRepetitionPenalty(scores, new Set([0]), 1.25)).toBe(2)
})

it('goes on speaking when both ways are as good', () => {
  const manifest = {
    tts_config: { audio_assistant_slot_token_id: 2, audio_end_token_id: 1 },
  } as TtsManifest
  const defaults = { ...DEFAULTS, do_sample: false }
  // Token 0 has the highest score but is neither the slot nor the end, so it does not count.
  expect(sampleAssistantTextToken(Float32Array.of(9, 1, 1), manifest, defaults, profile)).toBe(2)
  expect(sampleAssistantTextToken(Float32Array.of(9, 3, 1), manifest, DEFAULTS, profile)).toBe(1)
})

// A known mode in the request wins even over its own `doSample`. An unknown one is ignored, and
// `do_sample` decides between greedy and fixed.
it.each([
  [{}, { do_sample: false, sample_mode: 'full' }, 'greedy', false],
  [{}, { do_sample: true, sample_mode: 'mixed3' }, 'fixed', true],
  [{ sampleMode: 'fixed' }, { do_sample: false }, 'fixed', true],
  [{ sampleMode: ' full ', doSample: false }, { do_sample: true }, 'full', true],
  [{ sampleMode: 'mixed3', doSample: false }, { do_sample: true }, 'greedy', false],
])('a request for %j of a model with %j is %s', (options, defaults, mode, doSample) => {
  const resolved = resolveGenerationDefaults({ ...DEFAULTS, ...defaults }, options)
  expect(resolved).toMatchObject({ sample_mode: mode, do_sample: doSample })
})

it('never draws a 1 for the model', () => {
  // The largest double below 1; as a 32-bit float it would round to exactly 1.
  vi.spyOn(Math, 'random').mockReturnValue(1 - 2 ** -53)
  expect(drawClampedRandomU()).toBeLessThan(1)
  expect(normalizeSampleMode('')).toBe('fixed')
})
