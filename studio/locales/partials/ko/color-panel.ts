/**
 * Korean labels for the color grading panel: wheels, curves, looks and scopes. Units are part of
 * the texts, so wheelValue with hue 30 and amount 50 reads 색조 30°, 강도 50%.
 */
const colorPanel = {
  nothingSelected: '색보정할 클립을 선택하세요',
  clips: '클립',
  panes: {
    wheels: '휠',
    curves: '커브',
    looks: '룩',
  },
  wheelValue: '색조 {{hue}}°, 강도 {{amount}}%',
  level: '{{label}} 레벨',
  channel: '채널',
  channels: {
    master: '마스터',
    red: '빨강',
    green: '초록',
    blue: '파랑',
  },
  curvePoint: '입력 {{input}}%, 출력 {{output}}%',
  suggestedLooks: '이 화면에 추천',
  otherLooks: '다른 룩',
  balance: '자동 밸런스',
  importLut: 'LUT 가져오기…',
  importLutFailed: '‘{{name}}’ 파일을 읽지 못했습니다',
  clear: '색보정 제거',
  scopes: {
    waveform: '파형',
    parade: '퍼레이드',
    vectorscope: '벡터스코프',
    histogram: '히스토그램',
    skin: '피부',
  },
}

/**
 * The panel's texts sit one level down, under editor.colorPanel.
 */
export default { editor: { colorPanel } }
