import type { TextItem } from '@/document/records'

/** A plain text clip without padding, over these fields. */
export function textItem(fields: Partial<TextItem>): TextItem {
  return {
    id: 'title',
    type: 'text',
    trackId: 'track',
    from: 0,
    durationInFrames: 90,
    label: 'Title',
    text: '',
    fontSize: 40,
    textPadding: 0,
    textAlign: 'left',
    verticalAlign: 'top',
    ...fields,
  }
}
