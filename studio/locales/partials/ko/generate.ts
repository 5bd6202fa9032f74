/**
 * Korean texts for generating images, video, audio and voices with AI. make is the button text
 * with a {{price}}, generate the one without. The privacy text promises that prompts and
 * attachments leave the device on pressing generate and not before.
 */
export const editor = {
  generate: {
    open: 'AI로 생성',
    modes: { image: '이미지', video: '비디오', audio: '오디오', voice: '목소리' },
    generate: '생성',
    make: '생성 · {{price}}',
    retry: '다시 시도',
    loadingModels: '모델 불러오는 중…',
    switchedOff: '이 모델은 일시적으로 사용할 수 없습니다.',
    privacy:
      '프롬프트와 첨부 파일은 ‘생성’을 누를 때만 이 기기에서 전송됩니다. 결과는 타임라인의 재생 헤드 위치와 이 프로젝트의 에셋에 추가됩니다.',
    ask: '{{model}} 모델로 생성해 주세요: {{prompt}}',
    actions: {
      menu: 'AI로 생성',
      animate: '움직이는 비디오로 만들기',
      edit: '프롬프트로 편집',
      removeBackground: '배경 제거',
      upscale: 'AI로 업스케일',
      animateFrame: '재생 헤드의 프레임을 비디오로 만들기',
    },
  },
}

export default { editor }
