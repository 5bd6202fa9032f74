import type { LibraryShader } from '../../records'

type OwnShader = Omit<LibraryShader, 'version' | 'space' | 'alpha' | 'inputs' | 'origin'>

/** What all shaders of our own have in common. */
export function ownShader(shader: OwnShader): LibraryShader {
  return {
    version: 1,
    space: 'display',
    alpha: 'premultiplied',
    inputs: [],
    origin: { author: 'Quobrix Studio', license: 'MIT' },
    ...shader,
  }
}
