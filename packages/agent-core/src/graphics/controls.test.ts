/*
 * Checks control definitions, the limits on a set of values, and the merging of values with
 * defaults. Two small builders make number and enum controls with fixed ids, so a case only states
 * what varies. Expected messages are written out in full because callers see them.
 */
import { describe, expect, it } from 'vitest'
import {
  type GraphicControl,
  graphicControlsSchema,
  graphicValuesSchema,
  resolveGraphicValues,
} from './controls'

const number = (min: number, max: number, value: number): GraphicControl => ({
  id: 'size',
  label: 'Size',
  kind: 'number',
  default: value,
  min,
  max,
})
/**
 * The id is fixed, so two of these in one list also serve as the duplicate-id case.
 */
const choice = (options: string[], value: string): GraphicControl => ({
  id: 'side',
  label: 'Side',
  kind: 'enum',
  default: value,
  options,
})

it.each([
  [[number(10, 0, 5)], [[0, 'Setting “size” has min 10 above max 0.']]],
  [
    [number(0, 1500, 2000)],
    [
      [
        0,
        'Setting “size” defaults to 2,000, outside its min 0 and max 1,500: give min and max that hold it (up to ±1,000,000,000,000).',
      ],
    ],
  ],
  [[choice(['a', 'a'], 'a')], [[0, 'Enum options must be unique and contain the default.']]],
  [
    [choice(['a', 'b'], 'a'), choice(['a', 'b'], 'c')],
    [
      [1, 'id', 'Control IDs must be unique.'],
      [1, 'Enum options must be unique and contain the default.'],
    ],
  ],
])('refuses settings that contradict themselves: %j', (controls, faults) => {
  const issues = graphicControlsSchema.safeParse(controls).error?.issues ?? []
  // Path and message are joined into one flat row, so [1, 'id', …] points at the id of the second
  // control and [1, …] at the control as a whole.
  expect(issues.map(({ path, message }) => [...path, message])).toEqual(faults)
})

it('bounds the values by number and by size', () => {
  const values = (count: number, text: string) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`v${index}`, text]))
  const messages = (input: unknown) =>
    graphicValuesSchema.safeParse(input).error?.issues.map(({ message }) => message)
  // 24 texts of 2,000 characters make 48,000, which with keys and quotes stays below the budget of
  // 65,536.
  expect(messages(values(24, 'x'.repeat(2000)))).toBeUndefined()
  expect(messages(values(25, ''))).toEqual(['Graphic values exceed the editable controls budget.'])
  // Each text still has 2,000 characters, but JSON writes the quote as two and the control
  // character as six. That makes 8,000 a text and 192,000 in all, so only the written-out length
  // reveals the excess.
  expect(messages(values(24, '"\u0001'.repeat(1000)))).toEqual([
    'Graphic values exceed the editable controls budget.',
  ])
})

describe('resolveGraphicValues', () => {
  const controls: GraphicControl[] = [
    { id: 'title', label: 'Title', kind: 'text', default: 'Hello' },
    { id: 'ink', label: 'Ink', kind: 'color', default: '#000000' },
    { id: 'loud', label: 'Loud', kind: 'boolean', default: false },
    number(0, 100, 10),
    choice(['left', 'right'], 'left'),
  ]

  it('overlays the defaults with the given values, in the order of the controls', () => {
    // The values come in another order than the controls, and the empty title must win over its
    // default. Comparing entries checks the order, which comparing objects would not.
    const resolved = resolveGraphicValues(controls, { side: 'right', title: '' })
    expect(Object.entries(resolved)).toEqual([
      ['title', ''],
      ['ink', '#000000'],
      ['loud', false],
      ['size', 10],
      ['side', 'right'],
    ])
  })

  // toThrow with a string looks for a part of the message, so a suggestion after the unknown id
  // would not break the first row.
  it.each([
    [{ constructor: 'x' }, 'Unknown graphic control: constructor'],
    [{ size: 101 }, 'Invalid graphic control value: size'],
    [{ size: Number.NaN }, 'Invalid graphic control value: size'],
    [{ loud: 'yes' }, 'Invalid graphic control value: loud'],
    [{ ink: '#fff' }, 'Invalid graphic control value: ink'],
    [{ side: 'top' }, 'Invalid graphic control value: side'],
    [{ title: 'x'.repeat(2001) }, 'Invalid graphic control value: title'],
  ])('refuses %j', (values, message) => {
    expect(() => resolveGraphicValues(controls, values)).toThrow(message)
  })
})
