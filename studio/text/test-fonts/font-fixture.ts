/*
 * Gives tests real font files under short names and brings them in through `registerFontFace`,
 * with a record built here in place of a stored import.
 */
import type { ImportedFontRecord } from '@/document/records'
import widths from '../../public/fonts/hubot-sans/HubotSans-latin.woff2?url'
import { registerFontFace } from '../fonts/project-faces'
import arabic from './arabic.woff2?url'
import emoji from './emoji.woff2?url'
import hebrew from './hebrew.woff2?url'
import japanese from './japanese.woff2?url'
import thai from './thai.woff2?url'

export const TEST_FONTS = { arabic, emoji, hebrew, japanese, thai, widths }

/**
 * The name serves as `sha256` and as part of the family, so no two of these fonts share either.
 * Only `japanese` lists a feature, `vert`.
 */
export function testFontRecord(name: keyof typeof TEST_FONTS): ImportedFontRecord {
  return {
    sha256: name,
    size: 1,
    format: 'woff2',
    fileName: `${name}.woff2`,
    family: `Test ${name}`,
    style: 'normal',
    weight: { min: 400, max: 400 },
    ...(name === 'japanese' && { features: [{ tag: 'vert' }] }),
    license: { embedding: 'installable' },
    importedAt: 0,
  }
}

/** Brings a font in as a project does; the answer is its family. */
export async function loadTestFont(name: keyof typeof TEST_FONTS): Promise<string> {
  // Await this before drawing: the family is answered once the face has been registered.
  const response = await fetch(TEST_FONTS[name])
  const font = testFontRecord(name)
  await registerFontFace(font, await response.arrayBuffer())
  return font.family
}
