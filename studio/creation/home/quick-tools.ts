/*
 * Turns a form on a home screen into an open project with a tool waiting for it. A project is
 * made, or an existing one is taken as the target, the tool is left in a map under the project's
 * id, and only then is the project opened. The map lives in memory and holds one tool for a
 * project at most. Projects made through one creation service share an abort signal, which is
 * checked between the steps of the making, so disposing of the service stops what is left of them.
 */
import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { CreationRequest, SupportingFile } from '@/conversation/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { splitFileName } from '@/storage/workspace/paths'
import { writeCreationRecord } from '@/storage/workspace/project-files'
import { createProject } from '@/storage/workspace/project-list'
import type {
  CreationFootage,
  FootageClip,
  PendingQuickTool,
  ProjectFrame,
  QuickToolRequest,
} from '../records'
import { newCreationRecord } from './creation-record'
import { findFramePreset } from './frame-presets'

const LONGEST_NAME = 100
const LONGEST_NAME_OF_TEXT = 40

/**
 * Kept in this module alone, so a reload of the page empties it. A second tool left for the same
 * project replaces the first.
 */
const pendingTools = new Map<string, PendingQuickTool>()

/** What the editor does once it shows the project. */
export function leavePendingQuickTool(projectId: string, tool: PendingQuickTool): void {
  pendingTools.set(projectId, tool)
}

/**
 * Looks without taking: the tool stays until `takePendingQuickTool` deletes it.
 */
export function pendingQuickToolOf(projectId: string): PendingQuickTool | null {
  return pendingTools.get(projectId) ?? null
}

/** Hands it over once. */
export function takePendingQuickTool(projectId: string): PendingQuickTool | null {
  const tool = pendingQuickToolOf(projectId)
  pendingTools.delete(projectId)
  return tool
}

/** Makes projects for a home screen and stops with it: what is still being made then is not opened. */
export class ProjectCreationService {
  /**
   * Must stand above `#guard`, whose initializer reads its signal.
   */
  readonly #end = new AbortController()
  readonly #guard: EditGuard = {
    signal: this.#end.signal,
    // Throws the reason of the abort, so a making that is under way ends as a rejected promise and
    // not with a project id.
    assertCurrent: () => this.#end.signal.throwIfAborted(),
  }

  /** `open` shows the project in the editor; `fresh` is one that was made just now. */
  constructor(readonly open: (projectId: string, fresh: boolean) => Promise<void>) {}

  footageProject(clip: FootageClip): Promise<string> {
    // No agent request goes with this clip, as the tool does the work; hence the null below.
    const options = { guard: this.#guard, panel: 'transcript' }
    return createFootageProject(createProject, clip, clip.handle, null, options)
  }

  async blankProject(name: string, frame?: string, fps = DEFAULT_CANVAS.fps): Promise<string> {
    // Without a preset for `frame` the default canvas gives the size. The rate is set apart from
    // it by `fps`.
    const { width, height } = findFramePreset(frame) ?? DEFAULT_CANVAS
    const usedName = name.trim() || translate('projects.form.untitledName')
    return makeProject(createProject, usedName, { width, height, fps }, newId(), this.#guard)
  }

  dispose(): void {
    // An aborted controller can't be reset, so this service makes no further projects.
    this.#end.abort()
  }
}

/** A project in the frame of the footage, which the editor imports and places when it opens. */
export async function createFootageProject(
  create: typeof createProject,
  clip: CreationFootage,
  source: FileSystemFileHandle,
  request: CreationRequest | null,
  options: { guard: EditGuard; id?: string; supporting?: SupportingFile[]; panel?: string },
): Promise<string> {
  // A caller that has to know the id beforehand passes its own; otherwise a new one is made here.
  const { guard, id = newId(), supporting = [], panel } = options
  const { stem } = splitFileName(clip.file.name)
  // A name longer than 100 characters is cut, and an empty stem falls back to the untitled name.
  const name = stem.slice(0, LONGEST_NAME) || translate('projects.form.untitledName')
  const projectId = await makeProject(create, name, clip.projectSettings, id, guard)
  await writeCreationRecord(projectId, newCreationRecord(request), guard)
  const { queuePendingRequest } = await import('@/conversation/requests/pending-request')
  // The stop may have come while the module was loading, so the guard is asked again before
  // anything is queued.
  guard.assertCurrent()
  // Queued last, once the project and its creation record have been written.
  queuePendingRequest(projectId, { source, request, supporting, panel })
  return projectId
}

/** From a form on home to the project in which the editor does the work. */
export class QuickToolRunner {
  constructor(private readonly projects: ProjectCreationService) {}

  /** Settles once the project is open. */
  async run(request: QuickToolRequest): Promise<void> {
    const { projects } = this
    switch (request.tool) {
      case 'blank': {
        const { name, frame, fps } = request
        // A blank project has no work waiting, so it is opened without leaving a tool.
        return projects.open(await projects.blankProject(name, frame, fps), true)
      }
      case 'captions': {
        const { tool, clip, language, look } = request
        // The project has to exist first, since its id is the key under which the tool is left.
        return this.#begin(await projects.footageProject(clip), { tool, language: language.id, look })
      }
      case 'transcribe': {
        const { tool, clip, language } = request
        return this.#begin(await projects.footageProject(clip), { tool, language: language.id })
      }
      case 'avatar': {
        const { tool, actor, voice, script, language, resolution, target } = request
        const pending = { tool, actor, voice, script, language, resolution }
        // Passed as a function, so no project is made when the form names a target. The script's
        // first words become the name.
        return this.#workIn(target, pending, () => projects.blankProject(nameOfText(script), 'portrait'))
      }
      case 'voiceover': {
        const { tool, voice, script, language, target } = request
        const pending = { tool, voice, script, language }
        return this.#workIn(target, pending, () => projects.blankProject(nameOfText(script)))
      }
      case 'music': {
        const { tool, name, style, mood, seconds, target } = request
        return this.#workIn(target, { tool, style, mood, seconds }, () => projects.blankProject(name))
      }
    }
  }

  async #workIn(
    target: string | undefined,
    pending: PendingQuickTool,
    createTarget: () => Promise<string>,
  ): Promise<void> {
    // Only this path makes a project and opens it as fresh. A given target is opened with `false`,
    // after the tool has been left for it in the same way.
    if (target === undefined) return this.#begin(await createTarget(), pending)
    leavePendingQuickTool(target, pending)
    await this.projects.open(target, false)
  }

  /** Left before the project opens, so that the editor finds it as soon as it is ready. */
  async #begin(projectId: string, pending: PendingQuickTool): Promise<void> {
    leavePendingQuickTool(projectId, pending)
    await this.projects.open(projectId, true)
  }
}

export async function makeProject(
  create: typeof createProject,
  name: string,
  frame: ProjectFrame,
  id: string,
  guard: EditGuard,
): Promise<string> {
  // Asked before, so that nothing is made after a stop, and again after `create`, because the stop
  // may come while it runs. In that case the id is not returned and the caller goes no further.
  guard.assertCurrent()
  const { project, error } = await create({ name, description: '', ...frame }, id)
  guard.assertCurrent()
  // `create` reports a refusal in its result; here it becomes an error, with a general reason if
  // none was given.
  if (!project) throw new TextError(error ?? newReason('errors.projectNotMade'))
  return project.id
}

/** Its first words. */
export function nameOfText(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ') || translate('projects.form.untitledName')
  if (line.length <= LONGEST_NAME_OF_TEXT) return line
  const start = line.slice(0, LONGEST_NAME_OF_TEXT)
  // Cuts after the last space within the first 40 characters, so no word is broken: with that
  // space at index 35, 35 characters and the ellipsis remain. Without a space `lastIndexOf` gives
  // -1, the sum is 0, and `undefined` makes `slice` keep all 40.
  return `${start.slice(0, start.lastIndexOf(' ') + 1 || undefined).trimEnd()}…`
}
