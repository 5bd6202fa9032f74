/*
 * Checks that people read German while agents keep getting English from the same refusals, steps
 * and approvals. The German bundle is loaded once, and speak swaps the translator that the shared
 * text functions use. The tables feed in real refusals and tool calls and compare both languages.
 * Later tests follow a run through its store, its notifications and the undo history. Since the
 * translator is shared by the whole module, a test that switches to English has to switch back.
 */
import { commandCall, findCommand } from '@quobrix/agent-core/commands/catalogue'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { type AgentAttention, agentHostEventSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ACCESS_TEXTS } from '@/base/run-texts'
import { errorText, newReason, reasonOf, TextError, toldText } from '@/base/text-error'
import { installTranslator } from '@/base/translate'
import { keepEntry } from '@/conversation/history/saved-conversations'
import { approvalLines } from '@/conversation/panel/approval-lines'
import { stepLines } from '@/conversation/panel/step-lines'
import type { ToolEntry } from '@/conversation/records'
import { followAttention } from '@/conversation/session/agent-attention'
import { APPROVAL_STATUS } from '@/conversation/session/approval-rules'
import { createConversationStore } from '@/conversation/session/conversation-store'
import { RunProgress } from '@/conversation/session/run-progress'
import { ToolSteps } from '@/conversation/session/tool-steps'
import { addSeriesRule } from '@/creation/series/series-record'
import { nextHistoryEntry } from '@/document/core/history'
import { callTitle } from '@/executor/core/call-titles'
import type { EditorExecutor } from '@/executor/core/editor-executor'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { fact } from '@/executor/core/facts'
import { sharingConsent } from '@/executor/perception/shared-capture'
import { STROKE_REFUSALS } from '@/render/shapes/stroke-to-fill'
import { ofFile } from '@/storage/library/import-errors'
import { validateImportFile } from '@/storage/library/import-file'
import { type ProviderEvent, workingStatus } from '../../agent-host/providers/contract'
import { describeNativeTool } from '../../agent-host/providers/native-tool'
import { terminalFor } from '../../agent-host/terminal-event'
import { classifyUpdateError } from '../../desktop/updates/update-errors'
import { storageErrorOf } from '../../desktop/workspace/storage-refusal'
import { loadLocaleBundle, textOf } from './load-locale'

// The bundle has to be loaded before speak, because the translator looks texts up without waiting.
beforeAll(async () => {
  await loadLocaleBundle('de')
  speak('de')
})
// Leaves an English translator installed once the tests here are done.
afterAll(() => speak('en'))

/**
 * Installs a translator fixed to one language. A switch is a new installation rather than a change
 * event, so onChange hands back an unsubscribe function that does nothing.
 */
function speak(language: string) {
  installTranslator({
    translate: (key) => textOf(language, key),
    language: () => language,
    onChange: () => () => {},
  })
}

/**
 * Runs the real import check and ties its reason to the file name. The default size of 1 keeps the
 * check for empty files out of the way when the type is what should be refused.
 */
function refusedFile(name: string, size = 1): Reason {
  const check = validateImportFile({ name, size, type: '' })
  // A file that passes would leave no reason to test, so this fails with the name instead.
  if (check.valid) throw new Error(`${name} was taken`)
  return ofFile({ name }, check.reason)
}

/**
 * Turns a thrown refusal into a returned one, so that commands that throw fit the same table as
 * functions that return a reason.
 */
function caught(run: () => unknown): Reason {
  try {
    run()
  } catch (error) {
    return error as Error
  }
  // Stands after the try block; inside it, the catch would return this error as if it were the
  // refusal.
  throw new Error('Nothing was refused')
}

/**
 * Carries just enough of a request for the timeout case; the cast stands in for the remaining
 * fields.
 */
const stopped = { request: { runId: 'run' }, timedOut: true } as Parameters<typeof terminalFor>[0]

// Each row makes its refusal in a function, so a failure belongs to its own test and not to the
// building of the table. The expected texts are fragments, which lets a row stop before a list of
// formats or a number.
test.each<[string, () => Reason, english: string, german: string]>([
  ['an import', () => refusedFile('a.mp4', 0), 'a.mp4: File is empty', 'a.mp4: Die Datei ist leer'],
  [
    'an unknown file, with a list within the sentence',
    () => refusedFile('a.xyz'),
    'a.xyz: Unsupported file type: xyz. Supported types: video (mp4',
    'a.xyz: Dateityp nicht unterstützt: xyz. Unterstützt werden: Video (mp4',
  ],
  [
    'a command of the timeline',
    () => STROKE_REFUSALS.dashes,
    'This stroke is dashed. Remove the dashes to outline it.',
    'Diese Kontur ist gestrichelt.',
  ],
  [
    'a rule that is too long',
    () => caught(() => addSeriesRule({ rules: [] } as never, 'x'.repeat(5_000), 0)),
    'Keep a rule under ',
    'Eine Regel muss kürzer als ',
  ],
  [
    'the disk of the window’s host',
    () => storageErrorOf(Object.assign(new Error(), { code: 'ENOSPC' })),
    'The disk is full.',
    'Das Laufwerk ist voll.',
  ],
  [
    'its updater',
    () => classifyUpdateError(new Error('net::ERR_INTERNET_DISCONNECTED')),
    'The update service could not be reached.',
    'Der Updatedienst war nicht erreichbar.',
  ],
  [
    'the agents’ host',
    () => terminalFor(stopped, 'Codex', undefined) as Reason,
    'Codex stopped responding for 10 minutes',
    'Codex hat 10 Minuten lang nicht geantwortet',
  ],
])('the refusal of %s reads in German, and stays English for agents', (_, refuse, english, german) => {
  const reason = refuse()
  // The message itself stays English even though German is installed; only errorText translates.
  expect(reason.message).toContain(english)
  expect(errorText(reason)).toContain(german)
  // Sends the reason through JSON, as between processes. The message of an Error is not enumerable
  // and would be lost, so reasonOf first makes plain data of it.
  const sent = JSON.parse(JSON.stringify(reason instanceof Error ? reasonOf(reason) : reason))
  // What arrives must still carry enough to be translated, not just the English sentence.
  expect(errorText(new TextError(sent))).toBe(errorText(reason))
})

test('a fault that nobody foresaw shows its own words in English alone', () => {
  const fault = new Error('x is not a function')
  // Without a fallback, an unknown fault reads like the general reason for unforeseen errors.
  expect(errorText(fault)).toBe(errorText(newReason('errors.unforeseen')))
  // A fallback given by the caller replaces the general sentence.
  expect(errorText(fault, 'Das ging nicht.')).toBe('Das ging nicht.')
  // With a key, the fault is wrapped in a known reason, and its German text comes first.
  expect(errorText(reasonOf(fault, 'errors.exportFailed'))).toMatch(/^Der Export brach/)
  // In English the fault's own words win, even over the fallback.
  speak('en')
  expect(errorText(fault, 'That failed.')).toBe('x is not a function')
  // The following tests expect German again.
  speak('de')
})

// Drives one run from thinking through three steps to approval and the end, and reads the state
// after each change.
test('state, steps and notifications of a run read in German, what the agent says as it says it', () => {
  const notified: AgentAttention[] = []
  // Replaces the bridge to the desktop with a recorder, so notifications can be compared as plain
  // data.
  vi.stubGlobal('quobrixDesktop', { agentAttention: (notice: AgentAttention) => notified.push(notice) })
  const store = createConversationStore()
  followAttention(store)
  const progress = new RunProgress(store, 'run')
  // Parses each event with the host's schema, so the test accepts only what the host could really
  // send.
  const receive = (event: ProviderEvent) =>
    progress.receive(agentHostEventSchema.parse({ ...event, runId: 'run' }))
  const state = () => toldText(store.getState().status!)

  // The run id matches that of RunProgress and of every event below.
  store.setState({ phase: 'working', runId: 'run' })
  receive(workingStatus('Codex', 'thinking'))
  expect(state()).toBe('Codex denkt nach')
  // An empty executor is enough, as the test only asks for steps to be shown and carries none out.
  const steps = new ToolSteps(store, {} as EditorExecutor)
  const { command } = findCommand(['clip', 'move'])!
  // Builds the call as the command catalogue does and starts it as a step; the input decides
  // whether the agent has named it.
  const startMove = (callId: string, input: Record<string, unknown>) => {
    const call = { runId: 'run', callId, ...commandCall(command, input) } as CapabilityCall
    progress.startTool(callId, steps.show(call))
  }
  // A summary by the agent is shown as written, even in another language.
  startMove('named', { summary: 'Colouring the sky' })
  expect(state()).toBe('Colouring the sky')
  // Without a summary, the title of the command takes its place and is translated.
  startMove('unnamed', {})
  expect(state()).toBe('Clip bewegen')
  // A tool of the provider itself has no command in the catalogue, yet its step needs a German
  // name too: Bash reads Befehl.
  receive(describeNativeTool({ id: 'step', name: 'Bash', input: { command: 'ls' } }))
  // Goes through the live entries and then those prepared for saving, since a reopened
  // conversation has to read the same.
  for (const entries of [store.getState().entries, store.getState().entries.map(keepEntry)]) {
    const texts = stepLines(entries).map(({ text }) => text)
    expect(texts).toEqual(['Colouring the sky', 'Clip bewegen', 'Befehl'])
  }
  // Asking for approval raises the first notification, and going idle the second.
  store.setState({ phase: 'approval', status: APPROVAL_STATUS.edit })
  store.setState({ phase: 'idle' })
  // The second text is matched only by its beginning, so the rest of the sentence is left open.
  expect(notified.map(({ title, body }) => `${title}: ${body}`)).toEqual([
    'Quobrix braucht dich: Wartet, dass du die Änderung prüfst. Die Anfrage wartet.',
    expect.stringMatching(/^Quobrix ist mit deiner Anfrage fertig: /),
  ])
  // Removes the recorder, so later tests do not run with a desktop bridge.
  vi.unstubAllGlobals()
})

// Each row gives the parts of a step that matter and the whole card expected from them. Facts
// carry values beside their English sentence, so German can format them anew: 1.5 seconds becomes
// 1,5 s and opacity 0.5 becomes Deckkraft: 0,5.
test.each<[string, Partial<ToolEntry>, ReturnType<typeof approvalLines>]>([
  [
    'an operation',
    { call: callOf('edit_tracks', { operations: [{ type: 'add', kind: 'video', name: 'Titel' }] }) },
    { title: 'Spur hinzufügen', summary: 'Spur hinzufügen: Titel', details: [] },
  ],
  [
    'a picture',
    {
      call: callOf('read_timeline_frame', { frame: 40 }),
      details: sharingConsent('timeline', [fact('frame', 'Frame 40', { frame: 40, seconds: 1.5 })]).details,
    },
    {
      title: 'Bild der Timeline ansehen',
      summary: 'Gesichter, Texte und anderes Privates können zu sehen sein.\nBild 40 (1,5 s)',
      details: [],
    },
  ],
  [
    'a deletion',
    {
      call: callOf('organize_assets', { operations: [{ type: 'delete_blueprint', blueprintId: 'b' }] }),
      details: [fact('gone', 'Removes "Trailer".', { name: 'Trailer' }), 'This cannot be undone.'],
    },
    { title: 'Vorlage löschen', summary: '„Trailer“ wird endgültig gelöscht.', details: [] },
  ],
  [
    'a value',
    {
      call: callOf('edit_properties', {}),
      details: [
        fact('valueAtFrame', 'Set opacity 0.5 on “Titel” at frame 40', {
          layer: 'Titel',
          property: { message: 'Opacity', key: 'keyframes.properties.opacity' },
          value: 0.5,
          frame: 40,
        }),
      ],
    },
    {
      title: 'Eigenschaften bearbeiten',
      summary: 'Titel – Deckkraft: 0,5 (Bild 40)',
      details: [],
    },
  ],
  [
    'a file',
    {
      call: callOf('request_agent_access', { summary: 'Read notes.txt?' }),
      approvalKind: 'agent',
      details: ['notes.txt', ACCESS_TEXTS.needed],
    },
    {
      title: 'Schritt des Agenten prüfen',
      summary: 'notes.txt lesen?',
      details: ['notes.txt', 'Der Anbieter verlangt dafür deine Zustimmung.'],
    },
  ],
])('the card that asks for %s is German, and a refused step too', (_, entry, lines) => {
  const { message: title, key: titleKey } = callTitle(entry.call!)
  // The filler For agents. appears in no expected card, so an English summary that slipped through
  // would fail the comparison.
  const summary = typeof entry.call!.args.summary === 'string' ? entry.call!.args.summary : 'For agents.'
  // The row is spread last, so its call, details and approval kind complete or replace the
  // defaults.
  const step = { id: 'a', kind: 'tool', title, titleKey, summary, startedAt: 0, ...entry } as ToolEntry
  expect(approvalLines(step)).toEqual(lines)
  // The same step, now refused and without a key of its own, falls back to a general German
  // reason. The array has one element, so exactly one line must result.
  expect(stepLines([{ ...step, status: 'invalid', key: undefined }])).toMatchObject([
    { reason: 'Der Schritt ist fehlgeschlagen. Nichts wurde geändert.' },
  ])
})

// One edit gives two texts: the agent gets an English summary with the track's name, and the undo
// history a German label.
test('an edit without words of the agent is called in German beside undo', async () => {
  openEditor()
  // No summary is passed, so the label has to come from the operation itself.
  const operations = [{ type: 'add', kind: 'video', name: 'Titel' }]
  expect(await startRun().call('edit_tracks', { operations })).toMatchObject({
    summary: 'Add a video track “Titel”',
  })
  expect(nextHistoryEntry('undo')?.label).toBe('Spur hinzufügen')
})

/**
 * A function declaration is hoisted, which lets the table above use it before this line. The cast
 * leaves out the run and call ids that the cards do not need.
 */
function callOf(tool: ToolName, args: object) {
  return { tool, args } as CapabilityCall
}
