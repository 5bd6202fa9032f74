import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, isAbsolute, join } from 'node:path'
import { programFolders } from './environment'

/** The installed command of that name. Started from the dock, an app has a shorter search path than a shell. */
export function findProgram(name: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  const searched = [...(env.PATH ?? '').split(delimiter), ...programFolders(env.HOME || homedir())]
  const names = process.platform === 'win32' ? [`${name}.exe`, `${name}.cmd`] : [name]
  return searched
    .filter((folder) => isAbsolute(folder))
    .flatMap((folder) => names.map((file) => join(folder, file)))
    .find(isProgram)
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}
