/**
 * Korean texts for layer tools: protecting a layer from the agent, adding controls and
 * compositions, and the equalizer. band1 and band6 are the outermost bands, the lowest and the
 * highest, with the four named bands between them. Filter types with a hyphen need quoted keys.
 */
export const editor = {
  agentSection: {
    title: '에이전트',
    protect: '에이전트로부터 보호',
    changed: '직접 변경함',
    reset: '{{name}}을(를) 에이전트가 만든 상태로 되돌리기',
    resetAll: '모두 에이전트가 만든 상태로 되돌리기',
  },
  canvasPanel: {
    addControl: '컨트롤 추가',
    controlsHint: '여기 있는 텍스트와 색상은 이 컴포지션을 재생하는 클립마다 다르게 할 수 있습니다.',
  },
  addLayer: { Composition: '컴포지션', existingComposition: '기존 컴포지션' },
  audioEq: {
    title: '이퀄라이저',
    enabled: '켜기',
    curve: '주파수 응답',
    band: '대역',
    type: '필터',
    frequency: '주파수',
    slope: '기울기',
    gain: '게인',
    q: 'Q 값',
    mid: '중음 게인',
    output: '출력 게인',
    bands: {
      band1: '최저음 대역',
      low: '저음 대역',
      lowMid: '중저음 대역',
      highMid: '중고음 대역',
      high: '고음 대역',
      band6: '최고음 대역',
    },
    types: {
      'high-pass': '하이패스',
      'low-pass': '로우패스',
      peaking: '피크',
      notch: '노치',
      'low-shelf': '로우 셸프',
      'high-shelf': '하이 셸프',
    },
  },
}

export default { editor }
