import type { Todo } from '../../database/records';
import { compareText } from '../../i18n/names';

/** What the list of tasks is made of. */
export type TodoItem =
  | { kind: 'header'; key: string; section: Section }
  | { kind: 'todo'; key: string; todo: Todo }
  | { kind: 'empty'; key: string }
  | { kind: 'completed'; key: string; count: number };

const SECTIONS = [
  'overdue',
  'today',
  'tomorrow',
  'week',
  'later',
  'someday',
] as const;
export type Section = (typeof SECTIONS)[number];

/** Local midnight, so that a day of 23 or 25 hours still counts as one. */
const dayFrom = (now: Date, days: number, hour = 0) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour);

function sectionsAt(now: Date): (dueAt: string | null) => Section {
  const ends: [Section, Date][] = [
    ['overdue', now],
    ['today', dayFrom(now, 1)],
    ['tomorrow', dayFrom(now, 2)],
    ['week', dayFrom(now, 7)],
  ];
  return (dueAt) => {
    if (dueAt === null) return 'someday';
    const due = Date.parse(dueAt);
    return ends.find(([, end]) => due < end.getTime())?.[0] ?? 'later';
  };
}

const timeOf = ({ dueAt, createdAt }: Todo) => dueAt ?? createdAt;

/** Open tasks below the headers of their sections, as things stand at `now`. */
export function openItems(open: readonly Todo[], now: Date): TodoItem[] {
  const sectionOf = sectionsAt(now);
  const bySection = new Map<Section, Todo[]>();
  for (const todo of open) {
    const section = sectionOf(todo.dueAt);
    const todos = bySection.get(section);
    if (todos) todos.push(todo);
    else bySection.set(section, [todo]);
  }
  return SECTIONS.flatMap((section): TodoItem[] => {
    const todos = bySection.get(section);
    if (!todos) return [];
    todos.sort((a, b) => compareText(timeOf(a), timeOf(b)));
    return [
      { kind: 'header', key: `h:${section}`, section },
      ...todos.map(todoItem),
    ];
  });
}

export const todoItem = (todo: Todo): TodoItem => ({
  kind: 'todo',
  key: todo.id,
  todo,
});

const MORNING = 9;
const EVENING = 18;
const LATER_HOURS = 3;
const MONDAY = 1;
const MINUTE_MS = 60_000;

export type Deferral = 'evening' | 'tomorrow' | 'nextweek';

/** When a task is due that was put off at `now`. */
export function deferredTo(choice: Deferral, now: Date): Date {
  switch (choice) {
    case 'evening': {
      const evening = dayFrom(now, 0, EVENING);
      return evening > now
        ? evening
        : dayFrom(now, 0, now.getHours() + LATER_HOURS);
    }
    case 'tomorrow':
      return dayFrom(now, 1, MORNING);
    case 'nextweek':
      return dayFrom(now, (MONDAY + 7 - now.getDay()) % 7 || 7, MORNING);
  }
}

/** When a task of a chosen day is due: in the morning, or later on that day. */
export function dueOn(day: Date, now: Date): Date {
  const morning = dayFrom(day, 0, MORNING);
  if (morning > now) return morning;
  const lastMinute = dayFrom(day, 1).getTime() - MINUTE_MS;
  return new Date(Math.min(deferredTo('evening', now).getTime(), lastMinute));
}
