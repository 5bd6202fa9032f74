/*
 * Gathers the Markdown guides of a skill pack by name and gives either their sorted list or the
 * text of one. A skill's `SKILL.md` goes by the name of its folder, and each page in `references`
 * by its file name without the ending.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'

/** One guide of the skill pack, or the list of them; nothing when there is none. */
export function readGuide(skillPack: string, topic?: string): string | undefined {
  const skills = join(skillPack, 'skills')
  if (!existsSync(skills)) return undefined
  // All skills share one map, so of two guides with the same name the one gathered later is kept.
  const guides = new Map(readdirSync(skills).flatMap((skill) => guidesOf(join(skills, skill), skill)))
  if (topic === undefined) {
    const names = [...guides.keys()].sort((a, b) => a.localeCompare(b))
    return ['Guides (quobrix docs <topic>):', ...names.map((name) => `  ${name}`)].join('\n')
  }
  // `trim`, `trim.md` and `references/trim.md` all look up `trim`; an unknown name gives
  // undefined.
  const file = guides.get(basename(topic, '.md'))
  return file && readFileSync(file, 'utf8')
}

function guidesOf(folder: string, skill: string): [name: string, file: string][] {
  const main = join(folder, 'SKILL.md')
  const references = join(folder, 'references')
  const pages = existsSync(references) ? readdirSync(references).filter((name) => name.endsWith('.md')) : []
  return [
    ...(existsSync(main) ? [[skill, main] as [string, string]] : []),
    ...pages.map((page): [string, string] => [page.slice(0, -'.md'.length), join(references, page)]),
  ]
}
