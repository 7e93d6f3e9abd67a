import { bend, dot, line, SIZE, type Stroke } from './brush';

export type Scene = {
  title: string;
  /** It is found by these, too. */
  words: string;
  ground: string;
  /** `time` runs from 0 to 1, where it begins anew. */
  draw: (time: number) => Stroke[];
};

const WHITE = '#FFFFFF';
const INK = '#3B3350';

/** To and fro between -1 and 1. */
const swing = (time: number, shift = 0) =>
  Math.sin(2 * Math.PI * (time + shift));

const times = <T>(count: number, make: (place: number) => T): T[] =>
  Array.from({ length: count }, (_, place) => make(place));

/** Around a middle; a whole turn is 1. */
const around = (
  [x, y]: [number, number],
  turn: number,
  distance: number,
): [number, number] => [
  x + distance * Math.cos(2 * Math.PI * turn),
  y + distance * Math.sin(2 * Math.PI * turn),
];

/** Falls or rises through the whole picture, again and again. */
const passing = (time: number, shift: number) =>
  ((time + shift) % 1) * (SIZE.height + 24) - 12;

const heart = (x: number, y: number, size: number, color: string) =>
  [-1, 1].map((side) =>
    line(
      [x + side * size * 0.5, y - size * 0.35],
      [x, y + size * 0.9],
      [size * 0.52, size * 0.05],
      color,
    ),
  );

const smile = (x: number, y: number, width: number, depth: number) =>
  bend([x - width, y], [x, y + depth], [x + width, y], 1.6, INK);

const eyes = (x: number, y: number, apart: number, radius = 2.6) => [
  dot(x - apart, y, radius, INK),
  dot(x + apart, y, radius, INK),
];

const cloud = (x: number, y: number, color: string) => [
  dot(x - 22, y + 4, 13, color),
  dot(x - 4, y - 6, 19, color),
  dot(x + 18, y + 2, 15, color),
  line([x - 22, y + 9], [x + 20, y + 9], 8, color),
];

export const scenes: Record<string, Scene> = {
  morning: {
    title: 'Good morning',
    words: 'sun day hello صباح الخير النور شمس',
    ground: '#FFD8A8',
    draw(time) {
      const middle: [number, number] = [80, 62 + 3 * swing(time)];
      const [x, y] = middle;
      return [
        ...times(12, (ray) => {
          const turn = (ray + time) / 12;
          return line(
            around(middle, turn, 34),
            around(middle, turn, 42 + 3 * swing(time * 2, ray / 2)),
            [3, 1.5],
            '#FF9F43',
          );
        }),
        dot(x, y, 27, '#FFC93C'),
        dot(x - 15, y + 6, 4, '#FFA94D'),
        dot(x + 15, y + 6, 4, '#FFA94D'),
        ...eyes(x, y - 3, 9),
        ...smile(x, y + 6, 8, 11),
        dot(30, 168, 72, '#8FD694'),
        dot(126, 178, 76, '#6CC17A'),
      ];
    },
  },
  night: {
    title: 'Good night',
    words: 'moon stars sleep dreams تصبح تصبحين على خير ليلة سعيدة قمر نوم',
    ground: '#25285A',
    draw(time) {
      const sway = 2 * swing(time);
      return [
        ...times(14, (star) =>
          dot(
            (star * 47 + 12) % 160,
            (star * 29 + 9) % 112,
            1.1 + 0.7 * swing(time, star / 5),
            '#FFF3BF',
          ),
        ),
        dot(78, 58 + sway, 33, '#FFE28A'),
        dot(94, 48 + sway, 27, '#25285A'),
        ...bend([52, 62 + sway], [56, 67 + sway], [61, 63 + sway], 1.5, INK),
        ...times(3, (letter) => {
          const rise = (time + letter / 3) % 1;
          const [x, y] = [92 + 26 * rise, 56 - 34 * rise];
          const side = 2 + 4 * rise;
          const corners: [number, number][] = [
            [x - side, y - side],
            [x + side, y - side],
            [x - side, y + side],
            [x + side, y + side],
          ];
          return corners
            .slice(1)
            .map((corner, place) =>
              line(corners[place] ?? corner, corner, 1.1, '#BAC0FF'),
            );
        }).flat(),
      ];
    },
  },
  love: {
    title: 'With love',
    words: 'heart kiss miss you حب أحبك قلب بحبك اشتقت',
    ground: '#FFE0E9',
    draw: (time) => [
      ...times(7, (small) =>
        heart(
          14 + small * 22 + 4 * swing(time, small / 3),
          SIZE.height - passing(time, (small * 3) / 7),
          4 + (small % 3),
          '#FFA8C0',
        ),
      ).flat(),
      ...heart(80, 52, 30 + 3 * Math.max(0, swing(time * 2)), '#F03E6A'),
      dot(62, 38, 4, '#FF8FAB'),
    ],
  },
  coffee: {
    title: 'Coffee break',
    words: 'tea cup pause قهوة شاي فنجان استراحة',
    ground: '#E6D3C1',
    draw: (time) => [
      line([50, 106], [102, 106], 3, '#B08968'),
      ...bend([100, 62], [126, 62], [94, 88], 3.5, '#E8590C'),
      line([76, 62], [76, 76], [30, 26], '#E8590C'),
      line([40, 40], [112, 40], 16, '#E6D3C1'),
      line([49, 56], [103, 56], 4, '#7F4F24'),
      ...eyes(76, 76, 9),
      ...smile(76, 82, 6, 8),
      ...times(3, (steam) => {
        const x = 60 + steam * 16;
        const lean = 5 * swing(time, steam / 3);
        return [
          ...bend([x, 44], [x + lean, 36], [x, 29], 2.2, WHITE),
          ...bend([x, 29], [x - lean, 21], [x, 14], 1.7, WHITE),
        ];
      }).flat(),
    ],
  },
  rain: {
    title: 'Rainy day',
    words: 'cloud weather umbrella مطر غيمة شتاء طقس',
    ground: '#A5C8E4',
    draw: (time) => [
      ...times(16, (drop) => {
        const x = 8 + drop * 9.6;
        const y = passing(time, (drop * 5) / 16);
        return line([x, y], [x - 1.5, y + 7], [0.6, 2], '#4C86B8');
      }),
      ...cloud(80 + 3 * swing(time), 44, WHITE),
      ...eyes(80 + 3 * swing(time), 42, 8),
      ...smile(80 + 3 * swing(time), 49, 5, 5),
    ],
  },
  funny: {
    title: 'So funny',
    words: 'laugh haha lol joke ضحك هههه مضحك نكتة',
    ground: '#C5F6FA',
    draw(time) {
      const jump = 5 * Math.abs(swing(time));
      const [x, y] = [80 + 3 * swing(time), 64 - jump];
      return [
        line([62, 110], [98, 110], 3 - jump / 4, '#99E2E8'),
        dot(x, y, 40, '#FFD43B'),
        dot(x, y + 7, 19, INK),
        line([x - 14, y - 6], [x + 14, y - 6], 11, '#FFD43B'),
        line([x - 6, y + 19], [x + 6, y + 19], 4, '#FF8787'),
        ...[-1, 1].flatMap((side) => [
          ...bend(
            [x + side * 24, y - 8],
            [x + side * 16, y - 18],
            [x + side * 8, y - 8],
            2,
            INK,
          ),
          line(
            [x + side * 30, y - 2],
            [x + side * (36 + jump), y + 8],
            [1, 5],
            '#4DABF7',
          ),
        ]),
      ];
    },
  },
  sad: {
    title: 'So sad',
    words: 'cry tears sorry حزين بكاء دموع آسف آسفة',
    ground: '#D0D4F0',
    draw(time) {
      const fall = (time * 2) % 1;
      const [x, y] = [80, 60 + swing(time)];
      return [
        dot(x, y, 40, '#FFD43B'),
        ...eyes(x, y - 6, 14, 4),
        dot(x - 12.5, y - 7.5, 1.4, WHITE),
        dot(x + 15.5, y - 7.5, 1.4, WHITE),
        ...bend([x - 22, y - 16], [x - 16, y - 20], [x - 9, y - 20], 1.6, INK),
        ...bend([x + 22, y - 16], [x + 16, y - 20], [x + 9, y - 20], 1.6, INK),
        ...bend([x - 11, y + 20], [x, y + 8], [x + 11, y + 20], 2, INK),
        line(
          [x + 16, y + 2 + 40 * fall],
          [x + 16, y + 8 + 40 * fall],
          [0.5, 4 * (1 - fall)],
          '#4DABF7',
        ),
      ];
    },
  },
  party: {
    title: 'Congratulations',
    words:
      'party birthday happy eid confetti مبروك تهانينا عيد ميلاد سعيد حفلة كل عام',
    ground: '#5F3DC4',
    draw(time) {
      const colors = ['#FFD43B', '#FF6B6B', '#51CF66', '#74C0FC', WHITE];
      return [
        ...times(30, (paper) => {
          const x = 3 + paper * 5.3;
          const y = passing(time, paper * 0.62);
          const end = around([x, y], time * 2 + paper / 7, 3);
          return line([x, y], end, 1.6, colors[paper % 5] ?? WHITE);
        }),
        ...times(3, (balloon) => {
          const lean = 4 * swing(time, balloon / 3);
          const [x, y] = [50 + balloon * 30 + lean, [50, 36, 52][balloon] ?? 0];
          return [
            ...bend([x, y + 20], [x - lean * 2, y + 44], [80, 124], 0.7, WHITE),
            line([x, y], [x, y + 19], [15, 3], colors[balloon] ?? WHITE),
            dot(x - 5, y - 6, 3, WHITE),
          ];
        }).flat(),
      ];
    },
  },
  cat: {
    title: 'Curious cat',
    words: 'kitten pet animal meow قطة قط بسة هر حيوان',
    ground: '#D8F5A2',
    draw(time) {
      const tip = 14 * swing(time);
      const look = 2 * swing(time);
      const isBlinking = time > 0.8 && time < 0.9;
      const fur = '#FF922B';
      return [
        ...bend([100, 104], [138, 104], [126 + tip, 60], 5, fur),
        line([80, 84], [80, 106], [20, 26], fur),
        line([62, 40], [54, 20], [10, 1], fur),
        line([98, 40], [106, 20], [10, 1], fur),
        line([72, 54], [88, 54], 25, fur),
        ...(isBlinking
          ? [
              line([66, 52], [74, 52], 1.3, INK),
              line([86, 52], [94, 52], 1.3, INK),
            ]
          : [
              dot(70, 52, 6, WHITE),
              dot(90, 52, 6, WHITE),
              ...eyes(80 + look, 52, 10, 3.4),
            ]),
        dot(80, 62, 2.4, '#F06595'),
        ...bend([72, 66], [76, 71], [80, 65], 1.1, INK),
        ...bend([80, 65], [84, 71], [88, 66], 1.1, INK),
        ...[-1, 1].flatMap((side) =>
          [60, 65].map((y) =>
            line(
              [80 + side * 18, y],
              [80 + side * 36, y - 2 + (y - 62)],
              0.7,
              INK,
            ),
          ),
        ),
      ];
    },
  },
  sea: {
    title: 'By the sea',
    words: 'boat waves holiday summer beach بحر قارب عطلة صيف شاطئ',
    ground: '#C3ECFF',
    draw(time) {
      const rock = swing(time);
      const y = 76 + 2 * rock;
      const wave = (height: number, shift: number, color: string) =>
        times(11, (place) =>
          dot((place - 1 + ((time + shift) % 1)) * 18, height + 26, 25, color),
        );
      return [
        dot(128, 24, 12, '#FFD43B'),
        ...wave(80, 0.5, '#74C0FC'),
        line([80 + 3 * rock, 28], [80, y], 1.5, '#7F4F24'),
        line([83 + 3 * rock, 32], [94 + rock, y - 20], [0.5, 12], '#FF6B6B'),
        line([77 + 3 * rock, 38], [70 + rock, y - 18], [0.5, 8], WHITE),
        line([58, y - rock], [102, y + rock], 5, '#A0522D'),
        line([66, y + 5], [94, y + 5], 7, '#A0522D'),
        ...wave(89, 0, '#339AF0'),
      ];
    },
  },
  car: {
    title: 'On my way',
    words: 'car drive coming road سيارة في الطريق قادم جاي',
    ground: '#FFF0C2',
    draw(time) {
      const y = 78 + 0.8 * swing(time * 4);
      const red = '#E64980';
      return [
        ...times(4, (hill) =>
          dot((hill + 1 - time) * 64 - 32, 118, 44, '#A9E34B'),
        ),
        line([0, 107], [160, 107], 15, '#6C6A80'),
        ...times(7, (mark) => {
          const x = (mark + 1 - ((time * 3) % 1)) * 32 - 32;
          return line([x, 107], [x + 12, 107], 1.4, WHITE);
        }),
        line([64, y - 22], [92, y - 22], 12, red),
        line([68, y - 20], [74, y - 20], 7, '#D0EBFF'),
        line([86, y - 20], [92, y - 20], 7, '#D0EBFF'),
        line([48, y], [114, y], 11, red),
        dot(122, y - 1, 3, '#FFD43B'),
        ...[58, 104].flatMap((x) => [
          dot(x, 90, 9, INK),
          dot(x, 90, 4, '#CED4DA'),
          dot(...around([x, 90], time * 2, 2.5), 1.2, INK),
        ]),
        ...times(3, (puff) => {
          const age = (time * 2 + puff / 3) % 1;
          return dot(34 - 30 * age, y + 4 - 8 * age, 5 * (1 - age), WHITE);
        }),
      ];
    },
  },
  thanks: {
    title: 'Thank you',
    words: 'flower thanks rose شكرا شكراً وردة زهرة ممتن',
    ground: '#E5DBFF',
    draw(time) {
      const middle: [number, number] = [80 + 5 * swing(time), 48];
      const [x, y] = middle;
      return [
        ...bend([80, 124], [80, 90], [x, y], 2.6, '#2F9E44'),
        line([80, 108], [102, 92 + 2 * swing(time)], [1, 6], '#40C057'),
        line([80, 114], [58, 98 - 2 * swing(time)], [1, 6], '#40C057'),
        ...times(8, (petal) => {
          const turn = (petal + swing(time) / 3) / 8;
          return line(middle, around(middle, turn, 24), [4, 9], '#F783AC');
        }),
        dot(x, y, 14, '#FFD43B'),
        ...eyes(x, y - 2, 5, 1.8),
        ...smile(x, y + 3, 4, 5),
      ];
    },
  },
};
