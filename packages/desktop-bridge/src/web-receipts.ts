/*
 * Builds the receipts for web imports: a sentence to read and the same facts as data. Both kinds
 * take their rights note from the provenance and put it in the summary as well as the data. A
 * capture's receipt carries counts and a capped list of headings in place of the page's full text.
 */
import { type Provenance, rightsNote, type TextMap } from './toolbelt'

/** What the receipt of an import from the web tells. */
interface WebReceipt {
  summary: string
  data: object
}

const MAX_HEADINGS = 24
const MAX_HEADING_LENGTH = 200

export function fetchReceipt(file: string, provenance: Provenance, asset: object): WebReceipt {
  const { title, site } = provenance
  const rights = rightsNote(provenance)
  return {
    summary: `Fetched "${title || file}" from ${site} into the library with its source; no clip was placed. ${rights}`,
    data: { asset, provenance, rights },
  }
}

/** `textMapPath` is the record of the page's texts in the project. */
export function captureReceipt(
  textMapPath: string,
  textMap: TextMap,
  provenance: Provenance,
  assets: { screens: readonly object[]; scrollVideo: object | null },
): WebReceipt {
  const { screens, scrollVideo } = assets
  // Without a title the site's name stands in, whereas a fetched file falls back to its file name.
  const title = captureTitle(provenance)
  const rights = rightsNote(provenance)
  const pictures = `${screens.length} screenshot${screens.length === 1 ? '' : 's'}${scrollVideo ? ' and a scroll video' : ''}`
  return {
    summary: `Captured "${title}": ${pictures} in the library with the page as their source, and its text map (${textMap.blocks.length} blocks) at ${textMapPath}. No clip was placed. ${rights}`,
    data: {
      textMap: textMapPath,
      title,
      headings: headingsOf(textMap),
      blocks: textMap.blocks.length,
      images: textMap.images.length,
      screens,
      scrollVideo,
      provenance,
      rights,
    },
  }
}

/**
 * An empty title counts as missing too.
 */
export function captureTitle({ title, site }: Provenance): string {
  return title || site
}

/**
 * Filters before it cuts, so headings in the navigation or footer don't use up the 24 places. `y`
 * is the top of the heading's box, in pixels of the page, and a heading without a level counts as
 * 1.
 */
function headingsOf({ blocks }: TextMap): object[] {
  return blocks
    .filter(({ kind, region }) => kind === 'heading' && region === 'main')
    .slice(0, MAX_HEADINGS)
    .map(({ level = 1, text, box }) => ({ level, text: text.slice(0, MAX_HEADING_LENGTH), y: box[1] }))
}
