/**
 * Korean text for the data-sharing prompt and the problem report. The strings promise that media,
 * projects and file names are not sent, so they must change whenever the data sent changes.
 */
export default {
  privacy: {
    prompt: {
      title: 'Quobrix Studio 개선에 참여하시겠어요?',
      description:
        '허용하면 Studio가 다음 정보를 제작사에 보냅니다. 미디어, 프로젝트, 작성한 내용은 절대 보내지 않습니다.',
      notNow: '나중에',
      allowAll: '허용',
    },
    errors: '오류 보고서',
    errorsDescription: '프로그램 어디에서 무엇이 잘못되었는지. 파일 이름과 주소는 포함하지 않습니다.',
    agent: '어시스턴트 품질',
    agentDescription: '어시스턴트가 실행한 도구와 성공 여부.',
    usage: '사용 현황',
    usageDescription: '사용하는 기능과 실행 속도.',
    report: {
      send: '보고서 보내기',
      title: '문제 신고',
      description: '보고서에는 실패한 요청의 단계가 담기며, 파일과 사람의 이름은 담기지 않습니다.',
      note: '무엇이 잘못되었나요?',
      withMessages: '대화 내용 포함',
      sent: '감사합니다. 보고서를 보냈습니다.',
      failed: '보고서를 보내지 못했습니다',
    },
  },
}
