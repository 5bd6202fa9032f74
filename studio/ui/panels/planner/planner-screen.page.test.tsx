import { markSceneBuild } from '@quobrix/agent-core/plan/build'
import { writeScript } from '@quobrix/agent-core/plan/revise'
import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draftsOf } from '@/conversation/drafts'
import { StandInHost } from '@/conversation/session/agent-host-fixture'
import { AgentSessionStore } from '@/conversation/session/agent-session-store'
import { createAgentBridgeClient } from '@/conversation/session/bridge-client'
import { createEditorAgentSession } from '@/conversation/session/open-session'
import { json, stubHostedService } from '@/creation/generation/service-fixture'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { stepEditorHistory } from '@/document/core/history'
import { PlanStore } from '@/document/core/plan-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { openAccount } from '@/storage/session'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { EditorAgentSessionProvider } from '@/ui/shell/editor/agent-session-provider'
import { EditorReadiness } from '@/ui/shell/editor/readiness'
import { AgentPanel } from '../agent/agent-panel'
import { makePlan } from './plan-fixture'
import { PlanPrice } from './plan-summary'
import PlannerScreen from './planner-screen'

const METADATA = { width: 320, height: 180, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }

/**
 * Both are made anew in beforeEach, so runs counted by the host start from zero in each test.
 */
let host: StandInHost
let root: Root

/**
 * Reads the store at the moment of the call, so an assertion inside waitFor sees the newest plan
 * and not one captured earlier.
 */
const plan = () => PlanStore.getState().plan!
const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * A locator is resolved when it is used, so the same call finds the field again after the screen
 * was drawn anew.
 */
const narration = () => page.getByRole('textbox', { name: 'Narration of scene 1' })

// The order matters: the bridge is stubbed and the language stored before anything reads them, the
// texts are loaded before the first render, and the stores are filled before the screen mounts.
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error', 'log'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  host = new StandInHost()
  vi.stubGlobal('quobrixDesktop', host.bridge)
  localStorage.clear()
  // Assertions look for English words, so the language must not depend on the browser that runs
  // the tests.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  CurrentProjectStore.setState({
    currentProject: { id: 'film', name: 'Film', metadata: METADATA } as Project,
  })
  fillTimeline({ items: [] })
  PlanStore.setState({ projectId: 'film', plan: makePlan() })
  // Drafts live in a store per project and outlast a component, so text left over from one test
  // would otherwise turn up in the next.
  draftsOf('film').setState({ message: null, cards: {}, script: [] })
  EditorReadiness.setState({ projectId: 'film', ready: true })
  const element = document.body.appendChild(document.createElement('div'))
  element.style.height = '640px'
  root = createRoot(element)
  show(<PlannerScreen projectId="film" isEditorReady onShowEditor={() => {}} />)
  // Waiting for the title of the plan lets each test begin with a screen that is already drawn.
  await expect.element(page.getByRole('heading', { name: 'Why bridges hum' })).toBeVisible()
})

// Unmounting comes first, so that no mounted component reacts while the stores are emptied beneath
// it.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  CurrentProjectStore.setState({ currentProject: null })
  PlanStore.setState({ projectId: null, plan: null })
  vi.unstubAllGlobals()
})

/**
 * Renders into the same root each time. New content replaces the old, while the provider around it
 * keeps its place in the tree; show(null) thus removes the screen alone.
 */
function show(content: ReactNode): void {
  root.render(<EditorAgentSessionProvider>{content}</EditorAgentSessionProvider>)
}

/**
 * Needs the stubbed bridge from beforeEach, as the client is created from it. The checkpoint does
 * nothing here, so a run starts without saving the project.
 */
function openSession(): void {
  const session = createEditorAgentSession(createAgentBridgeClient()!, { checkpoint: async () => {} })
  AgentSessionStore.getState().setSession(session)
}

// No session is opened here: editing has to reach the store on its own, while the approval stays
// out of reach.
test('without an agent the plan can be changed, but not built', async () => {
  await userEvent.fill(narration(), 'Wind sings at a thin edge.')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(plan().scenes[0]!.narration).toBe('Wind sings at a thin edge.'))
  await expect.element(button('Approve and build')).toBeDisabled()
})

test('the person chooses among the words and the outlines that the agent offers', async () => {
  const end = { beat: 'The storm', visual: { kind: 'footage', description: 'Rain.' } }
  PlanStore.setState({
    plan: makePlan({
      alternatives: [{ id: 'w', sceneId: 'slat', field: 'narration', options: ['Wind hums.', 'Air hums.'] }],
      outlines: [{ id: 'o', title: 'Backwards', summary: 'From the end.', scenes: [end] }] as never,
    }),
  })
  // Taking one wording settles the whole offer, so the button of the other wording has to
  // disappear as well.
  await button('Air hums.').click()
  await expect.element(narration()).toHaveValue('Air hums.')
  await expect.element(button('Wind hums.')).not.toBeInTheDocument()
  await button('Use “Backwards”').click()
  await expect.element(page.getByRole('heading', { name: '1 The storm' })).toBeVisible()
  // Two choices were made, the words and then the outline, and each must leave a version of its
  // own under the person's name.
  expect(
    plan()
      .versions.slice(-2)
      .map(({ by }) => by),
  ).toEqual(['person', 'person'])
  expect(plan().outlines).toEqual([])
})

test('the price of a plan stands beside what the account has left', async () => {
  const figures = { credits: 40, unpriced: 3 } as PlanFigures
  show(<PlanPrice figures={figures} />)
  await expect.element(page.getByText('Total about 40 credits · 3 not priced yet')).toBeVisible()
  // Without the desktop bridge and with a hosted account, the balance is fetched from the service.
  // All three stubs have to stand before the next render.
  vi.stubGlobal('quobrixDesktop', undefined)
  openAccount({ userId: 'test', realm: 'hosted', key: 'b'.repeat(64) })
  stubHostedService({ 'GET /api/credits': () => json({ balance: 12500 }) })
  // The new key makes React mount a fresh component instead of updating the one above, so nothing
  // it held before the account was opened carries over.
  show(<PlanPrice key="hosted" figures={figures} />)
  await expect.element(page.getByText('Total about 40 credits of 12,500 · 3 not priced yet')).toBeVisible()
})

test('a link that leads nowhere is plain text', async () => {
  const facts = [{ text: 'Since 1871', sceneIds: ['slat'] }]
  // Port 99999 lies above 65535, the highest there is, so the address cannot be parsed as a URL.
  const reference = { id: 'r', kind: 'link', title: 'History', url: 'https://example.com:99999/a', facts }
  PlanStore.setState({ plan: makePlan({ references: [reference] as never }) })
  // Waiting for the title first gives the check for a missing link its meaning; on an empty page
  // it would pass too.
  await expect.element(page.getByText('History').first()).toBeVisible()
  expect(page.getByRole('link').query()).toBeNull()
})

test('words, pace and versions change as steps that can be undone', async () => {
  openSession()
  await expect.element(button('Approve and build')).toBeEnabled()

  // Escape gives up the typed words and brings back those of the plan.
  await userEvent.fill(narration(), 'Something else')
  await userEvent.keyboard('{Escape}')
  await expect.element(narration()).toHaveValue('Wind curls off a thin edge.')
  // Only spaces around the words differ, so Enter must not make a version: the plan stays at 2,
  // and the real change after it makes 3.
  await userEvent.fill(narration(), '  Wind curls off a thin edge. ')
  await userEvent.keyboard('{Enter}')
  expect(plan().version).toBe(2)
  await userEvent.fill(narration(), 'Wind sings at a thin edge.')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(plan().version).toBe(3))
  expect(plan().scenes[0]!.narration).toBe('Wind sings at a thin edge.')

  await button('Pace: Steady').click()
  await page.getByRole('menuitemradio', { name: 'Calm' }).click()
  await expect.element(button('Pace: Calm')).toBeVisible()
  expect(plan().versions.at(-1)).toMatchObject({ note: 'pacing: calm', by: 'person' })
  await button('Pace: Calm').click()
  await page.getByRole('menuitemradio', { name: 'As in the plan: Steady' }).click()
  // Following the plan clears the scene's own pace. Storing 'steady' would look the same now, but
  // would no longer follow a later change of the plan's pace.
  await vi.waitFor(() => expect(plan().scenes[0]!.pacing).toBeUndefined())

  await button('Go back to version 1').click()
  await expect.element(page.getByRole('heading', { name: 'Bridges' })).toBeVisible()
  // A single undo has to take back the whole return to version 1.
  stepEditorHistory('undo')
  await expect.element(page.getByRole('heading', { name: 'Why bridges hum' })).toBeVisible()
})

test('a scene of fixed length tells how fast its words have to be said', async () => {
  const [slat, end] = makePlan().scenes
  // The narration 'Wind curls off a thin edge.' has 6 words; over 4 seconds that makes 1.5 words a
  // second.
  PlanStore.setState({ plan: makePlan({ scenes: [{ ...slat!, seconds: 4 }, end!] }) })
  await expect.element(page.getByText('1.5 words/s')).toBeVisible()
})

test('marked words take a comment', async () => {
  openSession()
  await expect.element(button('Approve and build')).toBeEnabled()
  await narration().click()
  // From the start of the field, four steps with Shift held mark the four letters of 'Wind', which
  // becomes the quote of the comment.
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}')
  await button('Comment').click()
  await userEvent.keyboard('Which wind?{Enter}')
  await vi.waitFor(() => expect(plan().comments).toMatchObject([{ quote: 'Wind', text: 'Which wind?' }]))
  await expect.element(page.getByText('Which wind?')).toBeVisible()
})

test('a comment that the plan has no room for stays in its field', async () => {
  const comment = {
    sceneId: 'slat',
    field: 'narration',
    quote: 'Wind',
    start: 0,
    text: 'Why?',
    at: 1,
  } as const
  // Sixty comments fill the plan. One more is refused, and the person's text must survive the
  // refusal instead of vanishing with it.
  const comments = Array.from({ length: 60 }, (_, at) => ({ ...comment, id: String(at) }))
  PlanStore.setState({ plan: makePlan({ comments }) })
  await narration().click()
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{ArrowRight}{/Shift}')
  await button('Comment').click()
  await userEvent.keyboard('Which wind?{Enter}')
  const field = page.getByRole('textbox', { name: 'Comment on the marked words' })
  await expect.element(field).toHaveValue('Which wind?')
  expect(plan().comments).toHaveLength(60)
})

test('the agent writes the script anew under the hands of the person, whose words stay', async () => {
  await narration().click()
  // The words are typed but not confirmed, so they exist only as a draft when the script is
  // replaced.
  await userEvent.keyboard('{Control>}{End}{/Control} Boats')
  const visual = { kind: 'footage', description: 'The harbour.' } as const
  const scenes = ['Dawn', 'Noon'].map((beat) => ({ beat, narration: beat, onScreenText: '', visual }))
  PlanStore.setState({ plan: writeScript(plan(), { scenes }, 3) })
  await expect.element(page.getByRole('heading', { name: '1 Dawn' })).toBeVisible()
  // Typing goes on without another click, which shows that the field kept its focus and its text
  // although the scene beneath it is a new one. Enter then puts the typed words in place of
  // 'Dawn', and 'Noon' stays untouched.
  await userEvent.keyboard(' hum{Enter}')
  const typed = 'Wind curls off a thin edge. Boats hum'
  await vi.waitFor(() => expect(plan().scenes.map((scene) => scene.narration)).toEqual([typed, 'Noon']))
  await expect.element(narration()).toHaveValue(typed)
})

test('a half written remark waits for the person, and goes along when they approve', async () => {
  openSession()
  await narration().click()
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}')
  await button('Comment').click()
  await userEvent.keyboard('Which wind')
  // Taking the screen away shows that the remark is kept outside the components: it returns with
  // its text, and the plan has no comment yet.
  show(null)
  await expect.element(narration()).not.toBeInTheDocument()
  show(<PlannerScreen projectId="film" isEditorReady onShowEditor={() => {}} />)
  const remark = page.getByRole('textbox', { name: 'Comment on the marked words' })
  await expect.element(remark).toHaveValue('Which wind')
  expect(plan().comments).toEqual([])
  const visual = { kind: 'footage', description: 'The harbour.' } as const
  const scenes = [{ beat: 'Dawn', narration: 'A breeze.', onScreenText: '', visual }]
  // The new script no longer contains the marked 'Wind'. The remark moves to the scene now in that
  // place, and its quote becomes the whole narration, 'A breeze.'
  PlanStore.setState({ plan: writeScript(plan(), { scenes }, 3) })
  await expect.element(page.getByRole('heading', { name: '1 Dawn' })).toBeVisible()
  // Approving stores the waiting remark as a comment, so its field has to close.
  await button('Approve and build').click()
  await host.started()
  expect(plan().comments).toMatchObject([{ quote: 'A breeze.', text: 'Which wind' }])
  await expect.element(remark).not.toBeInTheDocument()
})

test('a build that was stopped says so, and goes on by a button', async () => {
  openSession()
  await button('Approve and build').click()
  await host.started()
  PlanStore.setState({ plan: markSceneBuild(plan(), { sceneId: 'slat', status: 'making' }, 3) })
  await expect.element(page.getByText('Making')).toBeVisible()
  await button('Stop').click()
  // The scene was marked as being made, but nobody works on it after the stop. It therefore has to
  // read as stopped, and 'Making' must be gone. Exact matching counts only elements whose whole
  // text is 'Stopped'.
  await expect.element(page.getByText('Stopped', { exact: true })).toHaveLength(2)
  expect(page.getByText('Making').query()).toBeNull()
  await button('Go on building').click()
  // The approval was the first run, so the continuation is awaited as the second, and its prompt
  // tells the two apart.
  expect((await host.started(2)).prompt).toContain('Go on building the plan')
  await expect.element(page.getByText('Building', { exact: true })).toBeVisible()
})

test('approving the plan has the agent build it', async () => {
  openSession()
  await button('Approve and build').click()
  await host.started()
  // The approval records which version was agreed to, here the fixture's version 2, together with
  // its price.
  expect(plan().approval).toMatchObject({ version: 2, credits: 0 })
  await expect.element(button('Approve and build')).not.toBeInTheDocument()
  await expect.element(page.getByText('Building', { exact: true })).toBeVisible()
})

test('beside the editor the plan can be looked up, and a change asked for', async () => {
  show(<AgentPanel surface="editor" />)
  openSession()
  await button('Why bridges hum').click()
  await expect.element(button(/The slat/)).toBeVisible()
  await button('Change with chat').click()
  // The opening words are placed in the message field and not sent, so that the person can finish
  // the sentence.
  const request = page.getByRole('textbox', { name: 'Message to the assistant' })
  await expect.element(request).toHaveValue('Change the plan: ')
})
