/*
 * Checks how answers to a question card are validated and put into words. One card with a choice,
 * an optional text and a read-only document serves the acceptance and refusal cases; the cases for
 * a written alternative build their own.
 */
import { agentQuestionSchema } from '@quobrix/agent-core/operations/questions'
import { expect, it } from 'vitest'
import { checkQuestionAnswers, summarizeQuestionAnswers } from './questions'

const options = [
  { id: 'wide', label: '16:9' },
  { id: 'tall', label: '9:16' },
]
/**
 * Parsing fills in what the fields leave out: the choice counts as required although it doesn't
 * say so, which the empty answer list below relies on.
 */
const card = agentQuestionSchema.parse({
  title: 'Before I start',
  fields: [
    { id: 'frame', type: 'single', label: 'Frame', options },
    { id: 'name', type: 'text', label: 'Name', required: false },
    { id: 'terms', type: 'document', label: 'Script', content: 'Hello', editable: false },
  ],
})
const frame = { id: 'frame', values: ['wide'] }

it('takes answers that fit the card, and words them', () => {
  const answers = checkQuestionAnswers(card, [frame, { id: 'terms', text: 'Hello' }])
  expect(summarizeQuestionAnswers(card, answers)).toBe(
    'Frame: 16:9\nName: Not specified\nScript: approved as written.',
  )
})

// The expected text is one line, as the `look-other` field is folded into Look and gets none of
// its own.
it.each([
  [[{ id: 'look', values: ['warm'] }], 'Look: Warm'],
  [[{ id: 'look-other', text: 'Like dusk' }], 'Look: Like dusk'],
  [[], 'Look: Not specified'],
])('tells a choice and the person’s own answer as one: %j', (answers, told) => {
  const looks = [
    { id: 'warm', label: 'Warm' },
    { id: 'cold', label: 'Cold' },
  ]
  const fields = [
    { id: 'look', type: 'single', label: 'Look', required: false, options: looks },
    { id: 'look-other', type: 'text', label: 'Or write your own answer', required: false },
  ]
  expect(summarizeQuestionAnswers(agentQuestionSchema.parse({ title: 'Look', fields }), answers)).toBe(told)
})

// Some cases include the valid `frame` answer because checking stops at the first problem. 6001
// characters is one more than allowed.
it.each([
  [[frame, { id: 'other', text: 'x' }], 'Answer only the fields shown'],
  [[frame, frame], 'Answer only the fields shown'],
  [[], 'Choose Frame.'],
  [[{ id: 'frame', values: ['round'] }], 'Choose from the displayed options.'],
  [[{ id: 'frame', values: ['wide', 'tall'] }], 'Choose one option for Frame.'],
  [[frame, { id: 'name', text: 'x'.repeat(6001) }], 'Shorten Name.'],
  [[frame, { id: 'terms', text: 'Bye' }], 'Script is read-only.'],
])('refuses %j', (answers, message) => {
  expect(() => checkQuestionAnswers(card, answers)).toThrow(message)
})
