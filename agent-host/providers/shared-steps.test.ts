/*
 * Tests the steps that providers share: the environment they start in, the reading of their
 * errors, and the card for their questions. These are called directly, with a stub for the
 * editor's tool, so no agent or host is needed.
 */
import { agentQuestionSchema } from '@quobrix/agent-core/operations/questions'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { expect, it } from 'vitest'
import { providerEnvironment } from './environment'
import { flattenProviderError, needsSignIn } from './provider-errors'
import { askProviderQuestions, type ProviderQuestion } from './questions'

it('gives a provider a small environment of its own', () => {
  const env = { HOME: '/me', SECRET: 'x', PATH: '/odd', LANG: 'de' }
  // The odd PATH and the secret must not get through. The program's own folder leads the new PATH,
  // followed by a fixed list.
  const own = providerEnvironment('/opt/codex/bin/codex', undefined, env)
  expect(own).toMatchObject({ HOME: '/me', LANG: 'de' })
  expect(own.PATH).toBe('/opt/codex/bin:/me/.local/bin:/opt/homebrew/bin:/usr/local/bin:/usr/bin:/bin')
  expect(Object.keys(own).filter((name) => /^(QUOBRIX|SECRET)/.test(name))).toEqual([])

  // Only with an attachment do the QUOBRIX variables appear, and its tool folders then come before
  // all others.
  const attachment = { socket: '/s', token: 't', bin: '/app/bin', toolbelt: { bin: '/tools' } }
  expect(providerEnvironment('codex', attachment, env)).toMatchObject({
    PATH: expect.stringMatching(/^\/tools:\/app\/bin:.*\/me\/\.local/),
    QUOBRIX_SOCKET: '/s',
    QUOBRIX_TOKEN: 't',
    QUOBRIX_TOOLBELT: '/tools',
  })
})

it('reads errors of every depth as words', () => {
  // The words come in the order of the known fields, not of the object: code, then the nested
  // cause, then the status. Empty fields leave extra blanks, hence the split at runs of them.
  const error = { code: 'usageLimitExceeded', error: { cause: 'notLoggedIn' }, status: 429 }
  expect(flattenProviderError(error).split(/ +/)).toEqual([
    'usage_Limit_Exceeded',
    'not_Logged_In',
    'http_429',
  ])
  // It is the nested "not_Logged_In" that matches here; the status 429 alone would not.
  expect(needsSignIn(error)).toBe(true)
  // An object that contains itself ends at the depth limit and leaves nothing but blanks.
  const endless: Record<string, unknown> = {}
  endless.cause = endless
  expect(flattenProviderError(endless).trim()).toBe('')
})

const options = (count: number) => Array.from({ length: count }, (_, index) => ({ label: `Option ${index}` }))
const question = (changes: Partial<ProviderQuestion>): ProviderQuestion => ({
  id: 'x',
  question: 'Which?',
  ...changes,
})

// Each row lists the fields expected, and their number must match too. So "two questions" also
// shows that no field for one's own words is added, and of nine options eight remain.
it.each<[string, ProviderQuestion[], object[]]>([
  ['one option', [question({ options: options(1) })], [{ id: 'q0', type: 'text', label: 'Which?' }]],
  [
    'nine options',
    [question({ options: options(9) })],
    [{ type: 'single', required: true, options: { length: 8 } }],
  ],
  [
    'an answer of one’s own',
    [question({ options: options(2), allowOther: true })],
    [
      { id: 'q0', required: false },
      { id: 'q0-other', type: 'text', required: false },
    ],
  ],
  [
    'two questions',
    [
      question({ options: options(2), allowOther: true }),
      question({ id: 'y', options: options(3), allowOther: true }),
    ],
    [
      { id: 'q0', type: 'single', required: false },
      { id: 'q1', type: 'single', required: false },
    ],
  ],
])('asks a card with %s', async (_, questions, fields) => {
  let card: object = {}
  // Keeps the card for the checks below and declines, which has to come back as null.
  const invoke = async (_tool: string, args: object) => {
    card = args
    return { status: 'denied' } as ToolReceipt
  }
  const { signal } = new AbortController()
  expect(await askProviderQuestions({ signal, invoke }, questions)).toBeNull()
  expect(card).toMatchObject({ fields })
  // The card must also satisfy the schema for questions.
  expect(agentQuestionSchema.safeParse(card).error).toBeUndefined()
})
