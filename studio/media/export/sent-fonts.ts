import type { ImportedFontRecord } from '@/document/records'
import { embeddedFontFaces, projectFaceSources, registerFontsFromUrls } from '@/text/fonts/project-faces'
import type { ExportComposition } from '../records'

/** An imported font with the address of its file, as workers have no library. */
interface SentFont extends ImportedFontRecord {
  url: string
}

/** Those of the open project. */
export function fontsToSend(): SentFont[] {
  return embeddedFontFaces().flatMap((font) => {
    const faces = projectFaceSources(font.family, font.weight.min, font.style)
    const url = faces.find(({ key }) => key === font.sha256)?.src
    return url ? [{ ...font, url }] : []
  })
}

export function registerSentFonts({ fonts = [] }: ExportComposition): Promise<void> {
  return registerFontsFromUrls(fonts.filter((font): font is SentFont => 'url' in font))
}
