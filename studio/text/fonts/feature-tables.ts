import { readSfntTables, SfntReader } from './sfnt'

/** Drawing a script needs them, so nobody switches them; columns ask for their own forms themselves. */
const REQUIRED_FEATURES = new Set(
  (
    'abvf abvm abvs akhn blwf blwm blws ccmp cfar cjct cpct curs dist fin2 fin3 fina half haln init isol ljmo ' +
    'locl ltra ltrm mark med2 medi mkmk nukt pref pres pstf psts rclt rkrf rlig rphf rtla rtlm rvrn size stch ' +
    'tjmo vatu vert vjmo vkrn vpal vrt2 vrtr'
  ).split(' '),
)

/** The features that a person may switch, from a plain font file. */
export function switchableFeatures(file: Uint8Array): string[] {
  return featuresIn(readSfntTables(file)).filter(isSwitchable)
}

/** Every feature of a font's tables, also those that its scripts need. */
export function featuresIn(tables: ReadonlyMap<string, Uint8Array>): string[] {
  const tags = [tables.get('GSUB'), tables.get('GPOS')].flatMap((table) => (table ? featureTags(table) : []))
  if (tables.has('kern')) tags.push('kern')
  return [...new Set(tags)].sort()
}

export function isSwitchable(tag: string): boolean {
  return !REQUIRED_FEATURES.has(tag)
}

function featureTags(table: Uint8Array): string[] {
  const reader = new SfntReader(table, 6)
  reader.position = reader.u16()
  return Array.from({ length: reader.u16() }, () => {
    const tag = reader.tag()
    reader.u16()
    return tag
  })
}
