/**
 * Korean texts for the motion panel: parenting layers, retiming keyframes and describing a
 * selected range. The range texts differ by counted unit, so a count of 3 reads 3프레임 for frames
 * but 레이어 3개 for layers.
 */
const editor = {
  compose: {
    title: '모션',
    rename: '이름 변경',
    duplicate: '복제',
    copy: '복사',
    paste: '붙여넣기',
    parent: '상위',
    noParent: '없음',
    parentWhip: '따라갈 레이어로 드래그',
    unparentHint: 'Ctrl+클릭하면 상위 레이어가 해제됩니다.',
    retimeStart: '첫 키프레임부터 시간 조절',
    retimeEnd: '마지막 키프레임부터 시간 조절',
    rangeFrames_one: '{{count}}프레임',
    rangeFrames_other: '{{count}}프레임',
    rangeKeys_one: '키프레임 {{count}}개',
    rangeKeys_other: '키프레임 {{count}}개',
    rangeLayers_one: '레이어 {{count}}개',
    rangeLayers_other: '레이어 {{count}}개',
    showWhole: '전체 타임라인 표시',
    linkAxes: '{{label}} 축 연결',
    unlinkAxes: '{{label}} 축 연결 해제',
    noKeys: '아직 키프레임이 없습니다.',
  },
}

/**
 * The compose texts are reached through editor.compose.
 */
export default { editor }
