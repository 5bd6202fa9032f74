/*
 * Checks the question card and its answers at their edges: defaults filled in, text trimmed, ids
 * unique and sizes bounded. The small builders make valid fields, which the tests then spread and
 * spoil one property at a time.
 */
import { expect, it } from 'vitest'
import { agentAnswersSchema, agentQuestionSchema } from './questions'

const text = { id: 'name', label: 'Name', type: 'text' }
const choice = (...ids: string[]) => ({
  id: 'mood',
  label: 'Mood',
  type: 'single',
  options: ids.map((id) => ({ id, label: id })),
})
const document = (content: string) => ({ id: 'script', label: 'Script', type: 'document', content })

/**
 * Joins each issue's path and message into one string, and gives undefined when the card is valid.
 */
const faults = (...fields: unknown[]) =>
  agentQuestionSchema
    .safeParse({ title: 'Look', fields })
    .error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`)

it('fills in that answers are required and documents editable', () => {
  expect(agentQuestionSchema.parse({ title: ' Look ', fields: [text, document(' Hi ')] })).toEqual({
    title: 'Look',
    fields: [
      { ...text, required: true },
      { ...document('Hi'), required: true, editable: true },
    ],
  })
})

it('refuses what a card cannot show', () => {
  // Trimming comes before the length check, so 12,000 characters with a space at each end still
  // fit.
  expect(faults(text, choice('calm', 'wild'), document(` ${'x'.repeat(12_000)} `))).toBeUndefined()
  expect(faults(choice('calm', 'calm'))).toEqual(['fields.0.options: Use unique option IDs.'])
  expect(faults(text, text)).toEqual(['fields: Use unique field IDs.'])
  const refused = [
    [],
    [choice('calm')],
    [document('x'.repeat(12_001))],
    [{ ...text, label: '  ' }],
    [{ ...text, id: 'a.b' }],
    [{ ...text, options: [] }],
    [{ ...choice('a', 'b'), placeholder: '' }],
  ]
  // Each bad card must raise exactly one issue. The second argument labels a failure with the
  // card, cut to 80 characters because one holds a huge document.
  for (const fields of refused) expect(faults(...fields), JSON.stringify(fields).slice(0, 80)).toHaveLength(1)
})

it('bounds the answers', () => {
  const takes = (answers: unknown) => agentAnswersSchema.safeParse(answers).success
  expect(
    takes([
      { id: 'mood', values: ['calm'] },
      { id: 'name', text: '' },
    ]),
  ).toBe(true)
  // Five answers exceed the limit of four, and nine values exceed the limit of eight.
  expect([Array(5).fill({ id: 'a' }), [{ id: 'a', values: Array(9).fill('b') }]].filter(takes)).toEqual([])
})
