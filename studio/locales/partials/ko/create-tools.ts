export const editor = {
  create: {
    working: '작업 중…',
    failed: '작업하지 못했습니다. 다시 시도하세요.',
    askInstead: '어시스턴트에게 맡기기',
    avatar: {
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
    presetParametersHint: '선택한 애니메이션에 적용됩니다.',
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

export default { editor }
