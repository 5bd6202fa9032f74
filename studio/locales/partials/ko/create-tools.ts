/**
 * Korean texts for the editor's creation tools: presenter videos, animation presets and generated
 * motion. The three ask entries are whole requests written in the user's voice, and each needs its
 * own values: ask takes presenter, voice and script, askPicture swaps the presenter for a picture,
 * and askAudio takes a presenter and an audio file with no voice or script. In animatePresets,
 * separate messages tell apart the reasons an animation can't be applied, such as a transition in
 * the way, a clip that is too short or a missing property. Keep the <terms> pair in the consent
 * text.
 */
export const editor = {
  create: {
    working: '작업 중…',
    failed: '작업하지 못했습니다. 다시 시도하세요.',
    askInstead: '어시스턴트에게 맡기기',
    voices: {
      search: '목소리 검색',
      own: '내 목소리',
      all: '모든 목소리',
      loading: '목소리를 불러오는 중…',
      none: '일치하는 목소리가 없습니다',
    },
    avatar: {
      title: '진행자 영상',
      faces: {
        presenter: '진행자',
        picture: '이미지',
      },
      speech: {
        script: '대본',
        audio: '오디오 파일',
      },
      pickPicture: '에셋에서 이미지 선택',
      noPicture: '에셋에 아직 이미지가 없습니다',
      quality: '화질',
      loadFailed: '생성한 영상을 불러오지 못했습니다.',
      actorsFailed: '진행자를 불러오지 못했습니다.',
      loadingActors: '진행자를 불러오는 중…',
      newPresenter: '새 진행자',
      tips: {
        best: {
          title: '좋은 결과를 얻으려면',
          front: '눈을 뜨고 카메라를 정면으로 보기',
          light: '얼굴 전체에 고른 조명',
          sharp: '머리와 어깨가 나온 선명한 사진',
        },
        avoid: {
          title: '피할 것',
          covered: '선글라스, 마스크, 얼굴을 가린 손',
          group: '두 명 이상의 인물',
          filters: '필터와 과한 보정',
        },
      },
      addPhoto: '사진을 여기에 놓거나 선택하세요',
      discardPhoto: '사진 버리기',
      consent:
        '이 콘텐츠를 업로드하는 데 필요한 모든 권리, 라이선스 및 동의를 확보했음을 확인하며 <terms>Quobrix 이용약관</terms>에 동의합니다. Quobrix 서비스와 그 결과물을 이 약관에 어긋나는 방식으로 사용하지 않겠습니다.',
      back: '뒤로',
      continue: '계속',
      name: '이름',
      namePlaceholder: '예: 내 진행자',
      gender: '성별',
      genders: {
        female: '여성',
        male: '남성',
      },
      create: '만들기',
      creating: '진행자를 만드는 중…',
      creatingHint: '보통 몇 초면 끝납니다',
      choose: '진행자 선택',
      upload: '업로드',
      uploadFailed: '이 파일은 여기서 사용할 수 없습니다.',
      script: '진행자가 말할 내용',
      placeholder: '진행자가 말할 내용을 입력하세요…',
      audioField: '말할 음성',
      pickAudio: '에셋에서 오디오 파일 선택',
      noAudio: '에셋에 아직 오디오가 없습니다',
      ask: '진행자 {{presenter}}의 모습과 {{voice}} 목소리로 이 대본을 발표하는 영상을 만들어 주세요: {{script}}',
      askPicture:
        '이미지 {{picture}}의 인물이 {{voice}} 목소리로 이 대본을 발표하는 아바타 영상을 만들어 주세요: {{script}}',
      askAudio:
        '진행자 {{presenter}}의 모습으로 오디오 파일 {{audio}}의 내용을 말하는 아바타 영상을 만들어 주세요',
    },
  },
  animatePresets: {
    searchPlaceholder: '애니메이션 검색',
    clearSearch: '검색 지우기',
    appliedToast: '“{{name}}” 애니메이션을 적용했습니다',
    transitionBlocked: '클립의 전환 때문에 이 애니메이션을 넣을 자리가 없습니다.',
    noRoom: '클립이 너무 짧아 이 애니메이션을 넣을 수 없습니다.',
    groupStates: '이 그룹은 상태에 따라 움직입니다. 그룹 안의 레이어에 애니메이션을 적용하세요.',
    applyFailed: '애니메이션을 적용하지 못했습니다.',
    saveFailed: '애니메이션을 저장하지 못했습니다',
    selectClipFirst: '먼저 클립을 선택하세요',
    incompatibleType: '다른 종류의 클립용으로 만든 애니메이션입니다: {{type}}.',
    incompatibleProperty: '이 애니메이션이 움직이는 속성이 클립에 없습니다.',
  },
  animateStages: {
    presetParameters: '설정',
    presetParametersHint: '다음에 적용하는 애니메이션에 사용됩니다.',
  },
  motionGenerator: {
    duration: '지속 시간',
    intensity: '강도',
    bakeConfirmTitle: '이 모션을 키프레임으로 변환할까요?',
    bakeConfirmDescription:
      '키프레임을 하나하나 편집할 수 있게 되지만, 생성된 모션의 설정은 더 이상 적용되지 않습니다.',
    bakeConfirmAction: '키프레임으로 변환',
  },
}

/**
 * The same object is exported by name and as the editor key of the default export, so both routes
 * lead to identical texts.
 */
export default { editor }
