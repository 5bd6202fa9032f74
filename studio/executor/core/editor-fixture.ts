/*
 * Sets up what tests of the tools need: an account, a workspace, a project with a small timeline,
 * and a run that takes calls. `openEditor` must come before `startRun`, because the run takes its
 * scope from the executor, which has none without a workspace and a project.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { openAccount, openWorkspace } from '@/storage/session'
import type { ApprovalRequest } from '../records'
import { EditorExecutor } from './editor-executor'
import { englishLine } from './facts'
import { ALL_PERMISSIONS } from './hand-commands'
import { AgentRunExecutor, type RunExecutorOptions } from './run-executor'

const METADATA = { width: 1920, height: 1080, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }

/** For tests: opens a project whose track V1 has two clips, a at 0 to 100 and b at 100 to 200. */
export function openEditor(projectId = 'film'): void {
  openAccount({ userId: 'me', realm: 'local', key: 'a'.repeat(64) })
  openWorkspace({ root: {} as FileSystemDirectoryHandle, workspaceId: 'workspace', name: 'Videos' })
  // Clears compositions that an earlier test may have left in the shared store.
  CompositionsStore.getState().setCompositions([])
  const currentProject = { id: projectId, name: 'Film', metadata: METADATA } as Project
  CurrentProjectStore.setState({ currentProject })
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200)],
    tracks: { V2: { locked: true }, A1: {} },
  })
}

/** For tests: one run of the open editor. `asked` has what the person was asked. */
export function startRun(options: Partial<RunExecutorOptions> = {}) {
  const executor = options.executor ?? new EditorExecutor()
  const { scope } = executor.current!
  const controller = new AbortController()
  const asked: (ApprovalRequest & { details: string[] })[] = []
  // The given options are spread last, so a test can replace any part. With an `approve` of its
  // own, `asked` stays empty.
  const run = new AgentRunExecutor({
    executor,
    authority: { runId: 'run', scope, permissions: ALL_PERMISSIONS, signal: controller.signal },
    async approve(request) {
      // Details are kept as their English sentences, so tests can compare plain text.
      asked.push({ ...request, details: request.details.map(englishLine) })
      return true
    },
    ...options,
  })
  // Ids count up from `call-0` in each run, which lets a test foretell them. `fields` come last
  // and can replace the id or the scope.
  let count = 0
  const makeCall = (tool: ToolName, args: object, fields: Partial<CapabilityCall> = {}): CapabilityCall => ({
    version: 1,
    runId: 'run',
    callId: `call-${count++}`,
    scope,
    tool,
    args: { ...args },
    ...fields,
  })
  const call = (...request: Parameters<typeof makeCall>) => run.dispatch(makeCall(...request))
  return { executor, controller, asked, run, makeCall, call }
}
