import type { CustomShaderDefinition } from '@/document/records'
import type { LibraryShader } from '../records'

let library: Promise<readonly LibraryShader[]> | undefined

/** The shaders that come with the app. After a failure it may be asked again. */
export function loadShaderLibrary(): Promise<readonly LibraryShader[]> {
  library ??= import('./library/collection').then(
    ({ libraryShaders }) => libraryShaders,
    (error) => {
      library = undefined
      throw error
    },
  )
  return library
}

/** The project's copy, while its code is still that of this version. */
export function findLibraryCopy(
  shaders: readonly CustomShaderDefinition[],
  { id, version, source }: LibraryShader,
): CustomShaderDefinition | undefined {
  return shaders.find(
    (shader) =>
      shader.origin?.library === id && shader.origin.version === version && shader.source === source,
  )
}

export function shaderFromLibraryEntry(entry: LibraryShader, id: string): CustomShaderDefinition {
  const { name, description, kind, source, space, alpha, controls, passes, version, origin } = entry
  return {
    id,
    name,
    description,
    kind,
    source,
    space,
    alpha,
    form: 'function',
    controls: structuredClone(controls),
    inputs: [],
    ...(passes && { passes: structuredClone(passes) }),
    origin: { library: entry.id, version, ...origin },
  }
}
