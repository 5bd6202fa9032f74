import { homedir } from 'node:os'
import { join } from 'node:path'
import { relativeText } from '../provider-approvals'
import type { TurnMessage } from './turn'

/** Shortens the paths that a person reads: those of the project, of the guides and of their own folder. */
export class PathDisplay {
  readonly #skills: string | undefined

  constructor(
    private readonly cwd: string,
    skillPack?: string,
    private readonly home = homedir(),
  ) {
    this.#skills = skillPack && join(skillPack, 'skills')
  }

  relative(text: string): string {
    const inProject = relativeText(text, this.cwd)
    const inSkills = this.#skills ? inProject.replaceAll(`${this.#skills}/`, '') : inProject
    return inSkills.replaceAll(`${this.home}/`, '~/')
  }

  /** The steps of the agent with short paths. */
  shorten(message: TurnMessage): TurnMessage {
    if (message.type !== 'runtime') return message
    const { message: text, output, files } = message
    return {
      ...message,
      message: this.relative(text),
      ...(output && { output: this.relative(output) }),
      ...(files && { files: files.map((file) => ({ ...file, path: this.relative(file.path) })) }),
    }
  }
}
