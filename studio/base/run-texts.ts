import type { ToolName } from '@quobrix/agent-core/tools/names'
import { type TextArguments, textReason } from './text-error'

/** What a run of the agent tells of itself, in English. Its host and the page both say it. */
export const RUN_TEXTS = {
  starting: 'Starting your agent',
  connecting: 'Connecting to {{agent}}',
  reading: 'Reading the project',
  waiting: '{{agent}} is working',
  thinking: '{{agent}} is thinking',
  responding: '{{agent}} is answering',
  compacting: '{{agent}} is summing up the conversation',
  retrying: '{{agent}} is trying again',
  settling: '{{agent}} waits for a command in the background',
  sent: 'Results sent to {{agent}}',
  signingIn: 'Finish sign-in in your browser.',
  saving: 'Saving project',
  stopping: 'Stopping the agent',
  stopped: 'Stopped. Completed edits are kept and can be undone.',
  closed: 'The project closed, so the agent stopped. Completed edits are kept.',
  unreachable: 'Editor access stopped. Refresh the agent before sending another request.',
  paused: 'Request paused. Your draft is kept.',
  restored: 'Conversation restored.',
  choices: 'Waiting for your choices',
  reviewEdit: 'Waiting for you to review the edit',
  sharePictures: 'Waiting for you to share pictures',
  approveService: 'Waiting for you to approve the service',
  approveImport: 'Waiting for you to approve the import',
  approveFile: 'Waiting for you to approve the file',
  reviewHistory: 'Waiting for you to review the history step',
  reviewStep: 'Waiting for you to review the agent’s step',
  continuingAction: 'Continuing the requested action',
  continuing: 'Continuing the request',
  declined: 'Request declined',
  toAsk: 'Switched to Ask. Each edit waits for you.',
  toPlan: 'Switched to Plan. The agent plans before it builds.',
  toAuto: 'Switched to Auto. Edits run without asking.',
  toFullAccess: 'Switched to Auto with Full access.',
  keepsFullAccess: '{{mode}} The agent’s own commands keep full access until this request ends.',
  consent: 'What you chose on the home screen goes to your agent’s provider together with this request.',
  stepStopped: 'Stopped before it finished.',
  stepLeft: 'The request ended before this step finished.',
  stepFailed: 'The tool could not finish. No batch was committed.',
  protocol:
    'The agent returned an unsupported tool message. Restart Quobrix and check the compatible runtime.',
} as const

/** What the agent does by itself; the tools of the editor have their names in their catalogue. */
export const STEP_TITLES = {
  thought: 'Thought',
  command: 'Command',
  readFiles: 'Read files',
  searchFiles: 'Search files',
  listFiles: 'List files',
  fileChanges: 'File changes',
  file: 'File',
  webPage: 'Web page',
  search: 'Search',
  guide: 'Guide',
  helper: 'Helper',
  ownTool: 'Agent tool',
  connection: 'Agent connection',
} as const

export type StepTitle = keyof typeof STEP_TITLES

export function runText<const Name extends keyof typeof RUN_TEXTS>(
  name: Name,
  ...[values]: TextArguments<(typeof RUN_TEXTS)[Name]>
) {
  return textReason(`agentPanel.said.${name}`, RUN_TEXTS[name], values)
}

/** Of what a tool of the editor is called in the other languages. */
export function toolNameKey(tool: ToolName) {
  return `toolNames.${tool}` as const
}

/** As entries and events keep it. */
export function stepTitle(name: StepTitle): { title: string; titleKey: string } {
  return { title: STEP_TITLES[name], titleKey: `agentPanel.stepTitles.${name}` }
}
