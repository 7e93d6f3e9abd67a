import { StyleSheet, Text } from 'react-native';

import { LeftToRight } from '../../../components/LeftToRight';
import { LiveRegion } from '../../../components/LiveRegion';
import { Pressable } from '../../../components/Pressable';
import { useBusy } from '../../../components/useBusy';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { useAuthStore } from '../../../services/authStore';
import { showFailure } from '../../../store/dialogs';
import type { GameContent } from '../../productivity/itemContents';
import {
  getTttGame,
  type Mark,
  playTttMove,
  type TttGame,
} from '../../productivity/productivityService';
import { useSight } from '../bubbles/inSight';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { CardBody } from './CardBody';
import { useLiveItem } from './useLiveItem';

type Props = {
  message: Message;
  game: GameContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

const WHILE_PLAYED_MS = 3_000;
const ONCE_DECIDED_MS = 60_000;
const everyMs = (game: TttGame | null) =>
  game?.winner ? ONCE_DECIDED_MS : WHILE_PLAYED_MS;

const NEW_BOARD: TttGame['board'] = Array.from({ length: 9 }, () => '.');

/** Null for who only watches; O belongs to the first who plays it. */
function markOf(game: TttGame, userId: string | undefined): Mark | null {
  if (userId === undefined) return null;
  if (userId === game.xPlayer) return 'X';
  return userId === game.oPlayer ? 'O' : null;
}

const isOwnTurn = (game: TttGame, mark: Mark | null): boolean =>
  mark
    ? game.nextTurn === mark
    : game.nextTurn === 'O' && game.oPlayer === null;

function statusOf(game: TttGame | null, mark: Mark | null): string {
  if (!game) return t('cards', 'loading');
  const { winner } = game;
  if (winner === 'draw') return t('cards', 'draw');
  if (winner)
    return winner === mark
      ? t('cards', 'youWon')
      : t('cards', 'markWon', { mark: winner });
  return isOwnTurn(game, mark)
    ? t('cards', 'yourTurn')
    : t('cards', 'waitingFor', { mark: game.nextTurn });
}

/** With this person's mark, which may stand there already. */
function withMove(game: TttGame, cell: number, mark: Mark): TttGame {
  if (game.board[cell - 1] !== '.') return game;
  const board = game.board.map((held, place) =>
    place === cell - 1 ? mark : held,
  );
  return { ...game, board, nextTurn: mark === 'X' ? 'O' : 'X' };
}

/** X-O, between two people of the chat. */
export function TicTacToeCard({
  message,
  game: { gameId },
  colors,
  onLongPress,
}: Props) {
  const userId = useAuthStore((state) => state.session?.user.id);
  const { ref, isInSight } = useSight(message);
  const { item: game, act } = useLiveItem({
    kind: 'game',
    id: gameId,
    keptWith: message,
    isInSight,
    read: getTttGame,
    everyMs,
  });
  const [isBusy, run] = useBusy();
  const mark = game && markOf(game, userId);

  const play = (cell: number) =>
    run(async () => {
      if (gameId === null || !game) return;
      haptics.selection();
      try {
        await act(
          () => playTttMove(gameId, cell),
          // Whose turn it is, the server decides.
          (shown) =>
            isOwnTurn(game, mark)
              ? withMove(shown, cell, game.nextTurn)
              : shown,
        );
      } catch (error) {
        showFailure(t('cards', 'notNow'), error);
      }
    });

  return (
    <CardBody
      ref={ref}
      icon="game-controller"
      title="X-O"
      aside={
        <LiveRegion>
          <Text style={[styles.status, { color: colors.quiet }]}>
            {statusOf(game, mark)}
          </Text>
        </LiveRegion>
      }
      colors={colors}
    >
      <LeftToRight style={styles.board}>
        {(game?.board ?? NEW_BOARD).map((held, place) => (
          <Cell
            key={place}
            place={place}
            held={held}
            disabled={!game || held !== '.' || game.winner !== null || isBusy}
            colors={colors}
            onPress={() => play(place + 1)}
            onLongPress={onLongPress}
          />
        ))}
      </LeftToRight>
    </CardBody>
  );
}

type CellProps = {
  place: number;
  held: TttGame['board'][number];
  disabled: boolean;
  colors: BubbleColors;
  onPress: () => void;
  onLongPress: () => void;
};

function Cell({
  place,
  held,
  disabled,
  colors,
  onPress,
  onLongPress,
}: CellProps) {
  const where = { row: Math.floor(place / 3) + 1, column: (place % 3) + 1 };
  return (
    <Pressable
      aria-label={
        held === '.'
          ? t('cards', 'emptyCell', where)
          : `${t('cards', 'cell', where)}: ${held}`
      }
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [
        styles.cell,
        { backgroundColor: colors.inset },
        pressed && styles.pressed,
      ]}
    >
      <Text
        style={[
          styles.mark,
          { color: held === 'X' ? colors.accent : colors.warning },
        ]}
      >
        {held === '.' ? '' : held}
      </Text>
    </Pressable>
  );
}

const GAP = 6;
const CELL = 72;

const styles = StyleSheet.create({
  status: { fontSize: 13, lineHeight: 22, fontWeight: '600' },
  board: {
    width: 3 * CELL + 2 * GAP,
    alignSelf: 'center',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: GAP,
  },
  cell: {
    width: CELL,
    height: CELL,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    // All that is left of it in Windows' high contrast.
    borderWidth: 1,
    borderColor: 'transparent',
  },
  pressed: { opacity: 0.6 },
  mark: { fontSize: 40, lineHeight: 48, fontWeight: '800' },
});
