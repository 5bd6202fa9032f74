/*
 * Tests the rules behind the agent panel without drawing it: how entries become turns and steps,
 * what cards and summaries say, how Markdown is read, and how drafts and attachments are filled.
 * Most tests hand plain records to a function and compare what it returns; those for drafts make a
 * store of their own. The translator, the media library and the attachments are shared by the
 * whole file, so what a test changes there has to be put back before the next one.
 */
import type { ModelInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { installTranslator, translate } from '@/base/translate'
import type { StepCategory, StepLine } from '@/conversation/panel/step-lines'
import type { ApprovalDetails, MessageEntry, RuntimeEntry, ToolEntry } from '@/conversation/records'
import { createConversationStore } from '@/conversation/session/conversation-store'
import { loadLocaleBundle, textOf } from '@/locales/load-locale'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { readAgentWords, readInlineWords } from './agent-words'
import { approvalCardModel } from './approval-card-model'
import { readAttached, writeAttached } from './attached-lines'
import { AttachmentStore, attachAsset, attachFiles, clearAttachments } from './attachments'
import { addToDraft, appendToDraft, beginDraft } from './draft'
import { isLongText } from './long-text'
import { listModels } from './model-order'
import { summarizeSteps } from './step-summary'
import { groupTurns, turnBlocks } from './turns'

/**
 * The given fields come last and win over the defaults, the id included. The cast lets a test
 * leave out what its rule doesn't read.
 */
function tool(fields: Partial<ToolEntry>): ToolEntry {
  const call = { callId: 'c', tool: 'edit_timeline', args: {} }
  return { id: 'run:c', kind: 'tool', call, title: 'Edit timeline', summary: '', ...fields } as ToolEntry
}

test('what the person writes begins a turn; steps in a row stand together', () => {
  const message = (id: string, role: MessageEntry['role']) =>
    ({ id, kind: 'message', role, text: id }) as const
  const command = (text: string): RuntimeEntry => {
    return { id: text, kind: 'runtime', stage: 'tool', status: 'completed', title: 'Command', message: text }
  }
  // The entries differ in what the steps should do with them: two finished tools, three commands
  // that all begin with `quobrix`, and a tool that still waits for approval.
  const entries = [
    message('ask', 'user'),
    tool({ id: 'one', status: 'success' }),
    tool({ id: 'two', status: 'success' }),
    command('quobrix clip move --item-id a --at-frame 3'),
    command('quobrix project read && rm -rf media'),
    command('quobrix engine render film.json --out film.mp4'),
    tool({ id: 'card', status: 'approval' }),
    message('answer', 'assistant'),
    message('more', 'user'),
  ]
  // A turn takes the id of the person's message and runs up to the next one, so all but the last
  // entry belong to "ask".
  const turns = groupTurns(entries)
  expect(turns.map(({ id }) => id)).toEqual(['ask', 'more'])
  // Arrays have to match in length here, so this also proves what is left out: the plain `clip
  // move` command and the tool that waits for approval. A command chained with another one stays,
  // and so does the render.
  expect(turnBlocks(turns[0]!.entries)).toMatchObject([
    { id: 'ask' },
    {
      kind: 'steps',
      entries: [
        { id: 'one' },
        { id: 'two' },
        { id: 'quobrix project read && rm -rf media' },
        { id: 'quobrix engine render film.json --out film.mp4' },
      ],
    },
    { id: 'answer' },
  ])
})

// A single thought shows its own text, and several are added up: 1 + 1 + 1 gives "3 times". Beside
// an edit, thoughts go unmentioned. After the first two kinds the rest is only counted: 3 of `own`
// and 1 of `asset` make "4 more steps". A denied edit doesn't count as made.
test.each<[[StepCategory, number, string?][], string]>([
  [[['thought', 1]], 'Look at it'],
  [
    [
      ['thought', 1],
      ['thought', 1],
      ['thought', 1],
    ],
    'Thought 3 times',
  ],
  [
    [
      ['edit', 2],
      ['thought', 1],
    ],
    'Made 2 edits',
  ],
  [
    [
      ['edit', 1],
      ['read', 1],
    ],
    'Made 1 edit and read the project',
  ],
  [
    [
      ['edit', 2],
      ['read', 1],
      ['own', 3],
      ['asset', 1],
    ],
    'Made 2 edits, read the project and 4 more steps',
  ],
  [
    [
      ['edit', 1, 'denied'],
      ['read', 1, 'success'],
    ],
    'Read the project',
  ],
])('the steps %j read as "%s"', (steps, text) => {
  const lines = steps.map(
    ([category, count, status]) => ({ category, count, status, text: 'Look at it' }) as StepLine,
  )
  expect(summarizeSteps(lines, translate)).toBe(text)
})

test('the agent’s Markdown reads well before its end has come', () => {
  // The last table row lacks its closing mark and the code block its end, as in an answer that is
  // still arriving.
  const text =
    '## Done\nFirst line\nsecond **strong** line\n\n- one\n- two\n\n| Shot | Length |\n|:--|--:|\n| Boats | 2 s\n\n```sh\nls media\n\nls'
  // Marks inside a line, as the stars around "strong", are left for `readInlineWords`. The blank
  // line belongs to the code and doesn't end it.
  expect(readAgentWords(text)).toEqual([
    { kind: 'heading', text: 'Done' },
    { kind: 'paragraph', text: 'First line\nsecond **strong** line' },
    { kind: 'list', isOrdered: false, items: ['one', 'two'] },
    {
      kind: 'table',
      rows: [
        ['Shot', 'Length'],
        ['Boats', '2 s'],
      ],
    },
    { kind: 'code', text: 'ls media\n\nls' },
  ])
  // Stars within code mean nothing, and an address that begins with `javascript:` makes no link:
  // its source stays in the text as it was written.
  expect(readInlineWords('See [it](https://a.test/b), `x*y*z` or [this](javascript:alert(1))')).toEqual([
    { kind: 'plain', text: 'See ' },
    { kind: 'link', text: 'it', address: 'https://a.test/b' },
    { kind: 'plain', text: ', ' },
    { kind: 'code', text: 'x*y*z' },
    { kind: 'plain', text: ' or [this](javascript:alert(1))' },
  ])
})

// Either limit is enough: 360 characters or six lines are still short, one more of either is long.
// The title has the number of the case, as the text would fill it.
test.each([
  ['x'.repeat(360), false],
  ['x'.repeat(361), true],
  ['1\n2\n3\n4\n5\n6', false],
  ['1\n2\n3\n4\n5\n6\n7', true],
])('of a long text only the beginning shows (%#)', (text, isLong) => {
  expect(isLongText(text)).toBe(isLong)
})

// An amount is named only where the price is known. The words "Run:" before a summary are dropped,
// and a summary that only asks whether to run becomes empty, as the title says that already.
// Details that repeat the command or the summary are left out, so "rm a" and "May I?" leave none.
test.each<[string, ApprovalDetails, Partial<ToolEntry>, object]>([
  ['a price', { credits: 1 }, { approvalKind: 'service' }, { approveLabel: 'Spend 1 credit' }],
  ['an unknown price', { credits: null }, { approvalKind: 'service' }, { approveLabel: 'Approve' }],
  ['an edit', {}, { summary: ' Move b ' }, { approveLabel: 'Apply edit', summary: 'Move b' }],
  [
    'a command',
    { command: 'ls media' },
    { approvalKind: 'agent', summary: 'Run: ls media', details: ['ls media', 'Lists the folder'] },
    { title: 'Run a command', summary: 'ls media', details: ['Lists the folder'], note: null },
  ],
  [
    'a command without a summary',
    { command: 'rm a', risk: 'destructive', reason: 'Deletes a' },
    { approvalKind: 'agent', summary: 'Run a command?' },
    { summary: '', isDestructive: true, tag: 'Deletes a' },
  ],
  [
    'a command with a reason',
    { command: 'rm a' },
    { approvalKind: 'agent', summary: 'Run: May I?', details: ['rm a', 'May I?'] },
    { summary: 'May I?', details: [] },
  ],
  [
    'a command without a reason',
    { command: 'rm a' },
    { approvalKind: 'agent', summary: 'Run this command?' },
    { summary: '' },
  ],
])('the card of %s', (_, approval, fields, expected) => {
  // Only the fields that a case names are compared.
  expect(approvalCardModel(tool({ ...fields, approval }), translate)).toMatchObject(expected)
})

test('the card of a command asks once, also in German', async () => {
  // `translate` answers at once and can't wait for a bundle, so both are loaded before a language
  // is spoken.
  await Promise.all(['en', 'de'].map(loadLocaleBundle))
  const speak = (language: string) =>
    installTranslator({
      translate: (key) => textOf(language, key),
      language: () => language,
      onChange: () => () => {},
    })
  speak('de')
  // Runs even when the expectation fails; the other tests expect English words.
  onTestFinished(() => speak('en'))
  const asked = tool({ approvalKind: 'agent', summary: 'Run this command?', approval: { command: 'rm a' } })
  // The question in the summary is English while the title is German, so it has to be recognised
  // whatever the interface language is.
  expect(approvalCardModel(asked, translate)).toMatchObject({ title: 'Befehl ausführen', summary: '' })
})

test('words that begin a message keep what is half written', () => {
  const store = createConversationStore()
  store.setState({ draft: 'Use the sunset' })
  beginDraft(store, 'Change the plan: ')
  // The second call must change nothing: a beginning that already stands there isn't added again.
  beginDraft(store, 'Change the plan: ')
  expect(store.getState().draft).toBe('Change the plan: Use the sunset')
})

test('context goes below the draft as long as a request can carry it', () => {
  const store = createConversationStore()
  store.setState({ draft: 'Cut it  ' })
  expect(addToDraft(store, ' to the beat ')).toBe(true)
  expect(store.getState().draft).toBe('Cut it\n\nto the beat')
  // A request carries 16,000 characters, and the blank line between draft and addition takes two.
  // The draft has 19 here, which leaves 15,979: one more is refused with an error and the draft
  // stays as it was, exactly as many still fit.
  const room = 16_000 - store.getState().draft.length - 2
  expect(addToDraft(store, 'x'.repeat(room + 1))).toBe(false)
  expect(store.getState()).toMatchObject({ draft: 'Cut it\n\nto the beat', error: expect.any(Object) })
  expect(addToDraft(store, 'x'.repeat(room))).toBe(true)
  store.setState({ draft: 'A teaser\n\n@plan', phase: 'working' })
  expect(addToDraft(store, 'more')).toBe(false)
  expect(appendToDraft(store, 'With music')).toBe(true)
  expect(store.getState().draft).toBe('A teaser\n\nWith music\n\n@plan')
})

test('favorites stand first, and a query finds a model by its id', () => {
  const models = ['Fast', 'Deep'].map((label) => ({ id: `x-${label.toLowerCase()}`, label }) as ModelInfo)
  // The favorite is second in the list, so its first place comes from the sorting. A query of
  // blanks finds all; "X-FAST" can match an id only, as no label has the "x-", and case doesn't
  // count.
  const labels = (query: string) =>
    listModels(models, query, (id) => id === 'x-deep').map(({ label }) => label)
  expect(labels(' ')).toEqual(['Deep', 'Fast'])
  expect(labels('X-FAST')).toEqual(['Fast'])
})

/**
 * The file's name decides whether the import fails, so a case can mix both kinds.
 */
const importMediaFromFile = vi.fn(async (file: File) => {
  if (file.name.startsWith('broken')) throw new Error('Unreadable')
  return [{ id: file.name, fileName: file.name, mimeType: file.type } as MediaMetadata]
})

beforeEach(() => {
  // Forgets the calls but keeps the implementation; the cases below count calls from zero.
  importMediaFromFile.mockClear()
  MediaLibraryStore.setState({ importMediaFromFile })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// Attachments left from one case would count towards the limit of eight in the next.
afterEach(clearAttachments)

const file = (name: string, type = 'image/png') => new File(['x'], name, { type })

// With seven attached, only one of three files still fits, so one is imported. Files of another
// type are never imported, but broken ones are tried and count as calls. The message differs when
// nothing usable was given, and is null for an empty list.
test.each([
  [0, [file('notes.txt', 'text/plain')], 0, 'Attach images, video or audio.'],
  [0, [], 0, null],
  [0, [file('a.png'), file('notes.txt', 'text/plain')], 1, 'Only images, video and audio can be attached.'],
  [7, [file('a.png'), file('b.png'), file('c.png')], 1, 'Attach at most 8 files to one message.'],
  [8, [file('a.png')], 0, 'Attach at most 8 files to one message.'],
  [0, [file('a.png'), file('broken.png')], 2, '1 file could not be added to Assets.'],
  [0, [file('broken1.png'), file('broken2.png')], 2, '2 files could not be added to Assets.'],
])('%i attached, then %j: %i imported, "%s"', async (attached, files, imported, message) => {
  for (let at = 0; at < attached; at++) {
    attachAsset({ id: `m${at}`, fileName: 'm.mp4', mimeType: 'video/mp4' } as MediaMetadata)
  }
  expect(await attachFiles(files)).toBe(message)
  expect(importMediaFromFile).toHaveBeenCalledTimes(imported)
  // Holds after failed imports, too; otherwise the panel would seem to be importing for good.
  expect(AttachmentStore.getState().importing).toBe(false)
})

test('attachments travel below the text and are found there again', () => {
  // The brackets in the name could be taken for the end of a link's text, so they have to survive
  // the way there and back.
  const attachments = [{ mediaId: 'a1', fileName: 'dusk [wide].png', kind: 'image' } as const]
  // A text with a blank line of its own must not be cut there, and attachments can also travel
  // without words.
  for (const text of ['Use this as the opening.\n\nThen cut.', '']) {
    expect(readAttached(writeAttached(text, attachments))).toEqual({ text, attachments })
  }
  expect(readAttached('Plain words')).toEqual({ text: 'Plain words', attachments: [] })
})
