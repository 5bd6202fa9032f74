/**
 * Texts of the motion panel: layer parenting, copying, and retiming a range of keyframes. The size
 * of a range is told in three pieces, as one i18next text can only bend to one count: "12 frames",
 * "1 keyframe" and "on 2 layers". The last starts in lowercase because it continues the piece
 * before it.
 */
const editor = {
  compose: {
    title: 'Motion',
    rename: 'Rename',
    duplicate: 'Duplicate',
    copy: 'Copy',
    paste: 'Paste',
    parent: 'Parent',
    noParent: 'None',
    parentWhip: 'Drag to the layer that this one should follow',
    unparentHint: 'Ctrl-click removes the parent.',
    retimeStart: 'Retime from the first keyframe',
    retimeEnd: 'Retime from the last keyframe',
    rangeFrames_one: '{{count}} frame',
    rangeFrames_other: '{{count}} frames',
    rangeKeys_one: '{{count}} keyframe',
    rangeKeys_other: '{{count}} keyframes',
    rangeLayers_one: 'on {{count}} layer',
    rangeLayers_other: 'on {{count}} layers',
    showWhole: 'Show the whole timeline',
    linkAxes: 'Link {{label}} axes',
    unlinkAxes: 'Unlink {{label}} axes',
    noKeys: 'No keyframes yet.',
  },
}

export default { editor }
