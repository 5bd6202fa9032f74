/**
 * Korean text for a shader's render passes. In hint, pass_<name>(uv) is code shown to the user and
 * not a placeholder, so it stays untranslated.
 */
export const shaderEditor = {
  passes: {
    title: '렌더 패스',
    hint: '각 렌더 패스는 위 코드의 함수입니다. 순서대로 실행되며, 뒤의 패스는 앞의 결과를 pass_<name>(uv)로 읽습니다. 마지막 패스가 레이어가 됩니다.',
    result: '결과',
    kindLabel: '종류',
    kind: { fragment: '프래그먼트', compute: '컴퓨트' },
    scaleLabel: '크기',
    scaleFull: '전체',
    scaleHalf: '1/2',
    scaleQuarter: '1/4',
    regionWidth: '영역 폭',
    regionHeight: '영역 높이',
    showCode: '코드 보기',
    add: { fragment: '프래그먼트 패스 추가', compute: '컴퓨트 패스 추가' },
    reorder: '패스 {{index}} 이동',
    remove: '패스 {{index}} 제거',
  },
}

export default { shaderEditor }
