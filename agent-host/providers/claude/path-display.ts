import { homedir } from 'node:os'
import { join } from 'node:path'
import { relativeText } from '../../provider-approvals'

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
}
