/*
 * Pins down how settings are checked, how credits are counted and how a request is put together.
 * The tables give one rule per row, with small rates so that the expected numbers can be worked
 * out by hand. The later tests run the same checks and prices through buildGenerationRequest and
 * plannedCredits.
 */
import { expect, test } from 'vitest'
import { generationCredits, validateGenerationParams } from './generation-params'
import { buildGenerationRequest, plannedCredits } from './generation-request'
import type { GenerationModel, GenerationPricing, GenerationSetting, PricedRequest } from './records'

/**
 * Texts and a number are mixed on purpose: the text '5' has to come back as the number 5, as the
 * option has it.
 */
const shape: GenerationSetting = {
  key: 'shape',
  label: 'Shape',
  type: 'choice',
  options: ['16:9', '9:16', 5].map((value) => ({ value, label: String(value) })),
}
const steps: GenerationSetting = { key: 'steps', label: 'Steps', type: 'integer', min: 1, max: 10 }
const weight: GenerationSetting = { key: 'weight', label: 'Weight', type: 'number', min: 0, max: 1 }
const loop: GenerationSetting = { key: 'loop', label: 'Loop', type: 'boolean' }

// An empty text must not turn into 0, which would bring up the message about the range instead of
// the one about whole numbers.
test.each([
  [shape, '5', { value: 5 }],
  [shape, '1:1', { issue: 'Choose one of: 16:9, 9:16, 5.' }],
  [loop, 'true', { issue: 'Use true or false.' }],
  [steps, ' 7 ', { value: 7 }],
  [steps, 7.5, { issue: 'Use a whole number.' }],
  [steps, '', { issue: 'Use a whole number.' }],
  [steps, 11, { issue: 'Use a value from 1 to 10.' }],
  [weight, 'abc', { issue: 'Use a number.' }],
  [weight, 0.5, { value: 0.5 }],
])('%o takes %j', (setting, value, expected) => {
  expect(validateGenerationParams(setting, value)).toEqual(expected)
})

const plain: GenerationPricing = { unit: 'item', rate: 2 }
/**
 * The first image is free, each further one costs 4.
 */
const references = [{ key: 'image', rate: 4, free: 1 }]

// 61 seconds count as 2 minutes, so 2 × 5 = 10. Without a length the price would be 0, and the
// minimum lifts it to 3. 1500 letters cost 1.5 × 2 = 3, while 10 letters come to 0.02 and are
// raised to 1. Two images with one free cost 2 + 4 = 6.
test.each<[string, GenerationPricing, Partial<PricedRequest>, number]>([
  ['each output', plain, { outputCount: 3 }, 6],
  ['whole minutes', { unit: 'minute', rate: 5 }, { params: { duration: 61 } }, 10],
  ['no length', { unit: 'minute', rate: 5, minimum: 3 }, {}, 3],
  ['a length in words', { unit: 'second', rate: 1 }, { params: { duration: '8' } }, 8],
  ['letters', { unit: 'kilocharacter', rate: 2 }, { prompt: 'x'.repeat(1500) }, 3],
  ['at least one credit', { unit: 'kilocharacter', rate: 2 }, { prompt: 'x'.repeat(10) }, 1],
  ['files beyond the free one', { ...plain, inputs: references }, { inputs: { image: 2 } }, 6],
  [
    'a matching variant',
    { ...plain, variants: [{ when: { hd: true }, rate: 9 }] },
    { params: { hd: true } },
    9,
  ],
  ['no matching variant', { ...plain, variants: [{ when: { hd: true }, rate: 9 }] }, {}, 2],
  ['no rounding noise', { unit: 'second', rate: 0.1 }, { params: { duration: 30 } }, 3],
])('the price counts %s', (_what, pricing, request, credits) => {
  expect(generationCredits(pricing, { params: {}, prompt: '', inputs: {}, outputCount: 1, ...request })).toBe(
    credits,
  )
})

test('a request is complete with its defaults, or tells all that is wrong with it', () => {
  // Holds only the fields these checks read, hence the cast.
  const model = {
    id: 'video.tide',
    name: 'Tide',
    prompt: { maxLength: 20 },
    pricing: plain,
    params: [{ ...steps, default: 4, ignoredWithInputs: true }, loop],
    inputs: [
      { key: 'startFrame', kind: 'image', max: 1 },
      { key: 'endFrame', kind: 'image', max: 1, requires: 'startFrame' },
    ],
  } as unknown as GenerationModel
  // `loop` has no default and was not given, so it does not appear in the params.
  expect(buildGenerationRequest(model, { prompt: ' Waves ', params: {}, inputs: {} })).toEqual({
    request: { modelId: 'video.tide', prompt: 'Waves', params: { steps: 4 } },
    credits: 2,
  })
  // The attached file drops `steps`, although it has a default; the price stays 2, as this pricing
  // has no rate for files.
  expect(buildGenerationRequest(model, { prompt: 'Waves', params: {}, inputs: { startFrame: 1 } })).toEqual({
    request: { modelId: 'video.tide', prompt: 'Waves', params: {} },
    credits: 2,
  })
  // All issues come back together, in a fixed order: prompt, settings as given, files.
  expect(
    buildGenerationRequest(model, { params: { steps: 20, colour: 'red' }, inputs: { endFrame: 1 } }),
  ).toEqual({
    issues: [
      { field: 'prompt', message: 'Describe what to make.' },
      { field: 'steps', message: 'Use a value from 1 to 10.' },
      { field: 'colour', message: 'Tide has no such setting. Use one of: steps, loop.' },
      { field: 'endFrame', message: 'It also needs the start frame.' },
    ],
  })
})

// At 1 credit a second the price equals the length times the outputs: 4 seconds need the length of
// 5, and 3 outputs make 15.
test.each([
  ['the shortest length that is long enough', 6, {}, 10],
  ['the longest where none is', 60, {}, 10],
  ['a length of its own', 6, { length: 5 }, 5],
  ['several outputs', 4, { count: 3 }, 15],
])('a planned film is priced by %s', (_what, seconds, params, credits) => {
  const lengths = ['5', '10'].map((value) => ({ value, label: value }))
  // The default of 5 must give way to the length that suits the planned seconds.
  const model = {
    pricing: { unit: 'second', rate: 1, durationParam: 'length' },
    params: [{ key: 'length', label: 'Length', type: 'choice', options: lengths, default: '5' }],
  } as unknown as GenerationModel
  expect(plannedCredits(model, { prompt: 'Waves', params, seconds })).toBe(credits)
})
