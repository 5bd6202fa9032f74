/**
 * Korean text for cloning a voice from an uploaded or recorded sample. The 15-second minimum
 * stands in both guide.duration.text and trimHint, so change them together. creatingHint quotes
 * the text of filter, which ties those two as well. script is a passage for the user to read
 * aloud. The <terms> tags in consent must survive translation, because they mark the phrase to be
 * rendered specially. The genders keys are capitalised, so a lookup with “male” finds nothing.
 */
export default {
  voiceClone: {
    title: '목소리 복제',
    guide: {
      duration: {
        label: '길이:',
        text: '15초 이상 녹음하세요',
      },
      quality: {
        label: '품질:',
        text: '힘 있고 또렷하게 말하세요',
      },
      speaker: {
        label: '화자:',
        text: '한 사람만 말하고 배경 소음을 줄이세요',
      },
    },
    modes: {
      upload: '업로드',
      record: '녹음',
    },
    pick: '음성 샘플을 업로드하거나 끌어다 놓으세요',
    pickTypes: '오디오/비디오: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: '음성 샘플',
      record: '녹음된 샘플',
    },
    trimHint: '또렷한 말이 15초 이상 있는 구간으로 자르세요.',
    trimStart: '샘플 시작',
    trimEnd: '샘플 끝',
    remove: '샘플 제거',
    play: '오디오 재생',
    pause: '오디오 일시정지',
    scriptTitle: '최상의 결과를 위해 다음을 소리 내어 읽으세요:',
    script:
      '시스템이 제 목소리를 정확히 담을 수 있도록 또렷하고 일정한 속도로 말하고 있습니다. 이 샘플은 음성 복제 기능이 어떻게 작동하는지 보여 줍니다.',
    microphone: '마이크',
    start: '녹음 시작',
    stop: '녹음 중지',
    startHint: '마이크를 클릭하여 시작',
    consent:
      '이 콘텐츠를 업로드하는 데 필요한 모든 권리, 라이선스 및 동의를 보유하고 있음을 확인하며 <terms>Quobrix 이용 약관</terms>에 동의합니다.',
    name: '이름',
    namePlaceholder: '예: 내 목소리 복제',
    language: '원본 언어',
    gender: '성별',
    genders: {
      Male: '남성',
      Female: '여성',
    },
    creating: '음성 복제본 생성 중...',
    creatingTime: '보통 30초 정도 걸립니다',
    creatingHint: '복제된 목소리는 ‘복제된 목소리’ 필터에 나타납니다.',
    filter: '복제된 목소리',
    cancel: '취소',
    continue: '계속',
    clone: '목소리 복제',
    errors: {
      unreadable: '이 파일을 읽을 수 없습니다.',
      microphone: '마이크를 열 수 없습니다. 브라우저에서 허용하고 다시 시도하세요.',
    },
  },
}
