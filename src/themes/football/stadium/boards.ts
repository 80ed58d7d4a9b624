/**
 * The advertising boards behind the goal. They are seen at an angle, so the height of each word depends on its place.
 */
import { T } from '../../../foundation/i18n';
import type { Mood } from '../../mood/moods';
import type { CanvasContext } from '../../stage/canvas';
import { type Camera, projectPoint, addStadiumLine } from '../camera';
import { fitFont, isSecondBlinkColour, type GoalAnnouncement, getGoalText } from './lettering';
import { BOARDS_Z } from './site';

/** Half the length of the row of boards, in metres. The boards are one metre high. */
const HALF_LENGTH = 60;
const SCAN_STEP = 1.6;

function advertised(mood: Mood): { words: string[]; colours: string[] } {
  const [redCard, holdOn, keepCalm] = [T('КРАСНАЯ КАРТОЧКА'), T('ДЕРЖИСЬ'), T('НЕ ПАНИКУЙ')];
  if (mood === 'storm') return { words: [redCard, 'HODL', redCard, holdOn], colours: ['#FF3B4E', '#FFFFFF'] };
  if (mood === 'rain')
    return {
      words: ['HODL', keepCalm, 'JOVIMAR', holdOn, 'HODL', keepCalm],
      colours: ['#FF7A59', '#FFFFFF', '#FFB13B'],
    };
  return {
    words: ['JOVIMAR', 'HODL', 'JV', 'TO THE MOON', 'BTC', 'JOVIMAR', 'HODL', 'JV'],
    colours: ['#C6F432', '#FFFFFF', '#5BC8FF', '#FFD34D'],
  };
}

function shoutColour(shout: GoalAnnouncement, part: number): string {
  if (shout.conceded) return isSecondBlinkColour(shout, 4, part) ? '#FF3B4E' : '#FFFFFF';
  return isSecondBlinkColour(shout, 5, part) ? '#FFE15A' : '#FF4D5E';
}

export function drawBoards(pen: CanvasContext, camera: Camera, mood: Mood, shout?: GoalAnnouncement): void {
  const place = (x: number, y: number) => projectPoint(camera, [x, y, BOARDS_Z]);
  pen.fillStyle = '#05080d';
  pen.beginPath();
  addStadiumLine(pen, camera, [
    [-HALF_LENGTH, 1, BOARDS_Z],
    [HALF_LENGTH, 1, BOARDS_Z],
    [HALF_LENGTH, 0, BOARDS_Z],
    [-HALF_LENGTH, 0, BOARDS_Z],
  ]);
  pen.fill();

  const { words, colours } = advertised(mood);
  const length = (2 * HALF_LENGTH) / words.length;
  for (const [part, word] of words.entries()) {
    const middle = -HALF_LENGTH + (part + 0.5) * length;
    const [x, y, height] = place(middle, 0.47);
    const text = shout ? getGoalText(shout) : word;
    pen.fillStyle = shout ? shoutColour(shout, part) : (colours[part % colours.length] ?? '');
    fitFont(pen, text, 800, Math.max(5, 0.62 * height), 0.92 * length * height);
    pen.fillText(text, x, y);
  }

  const step = SCAN_STEP / place(0, 0)[2];
  pen.beginPath();
  for (let y = step; y < 1; y += step)
    addStadiumLine(pen, camera, [
      [-HALF_LENGTH, y, BOARDS_Z],
      [HALF_LENGTH, y, BOARDS_Z],
    ]);
  pen.lineWidth = 0.5;
  pen.strokeStyle = 'rgba(0, 0, 0, 0.25)';
  pen.stroke();
}
