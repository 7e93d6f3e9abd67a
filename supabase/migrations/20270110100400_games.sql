-- X-O. Who starts a game is X and begins; the first other member who answers is O.

create table private.ttt_games (
  id uuid primary key references private.chat_items on delete cascade,
  -- Nine cells in reading order.
  board text not null default '.........',
  next_turn text not null default 'X',
  winner text,
  -- Whoever deletes their account leaves the seat to others.
  o_player uuid references auth.users on delete set null
);
alter table private.ttt_games enable row level security;
create index ttt_games_by_o_player on private.ttt_games (o_player);

create function public.create_ttt_game(target_conversation uuid, client_message uuid)
returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  game record;
begin
  select * into game from private.add_item(target_conversation, client_message);
  if game.is_new then
    insert into private.ttt_games (id) values (game.id);
  end if;
  return game.id;
end $$;

create function public.ttt_game_state(target_game uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select to_jsonb(g) || jsonb_build_object('x_player', created_by)
  from private.my_items join private.ttt_games g using (id)
  where g.id = target_game
$$;

create function public.ttt_move(target_game uuid, cell integer) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  game private.ttt_games;
  x_player uuid;
begin
  if not private.open_item(target_game) then
    return null;
  end if;
  select * into game from private.ttt_games where id = target_game;
  select created_by into x_player from private.chat_items where id = target_game;
  if game.id is null then
    return null;
  end if;
  if game.winner is not null then
    raise exception 'This game is over.';
  end if;
  if (me = x_player) <> (game.next_turn = 'X')
    or game.next_turn = 'O' and me <> game.o_player
  then
    raise exception 'Not your turn.';
  end if;
  if coalesce(cell, 0) not between 1 and 9 or substr(game.board, cell, 1) <> '.' then
    raise exception 'Please choose an empty cell.';
  end if;

  game.board := overlay(game.board placing game.next_turn from cell for 1);
  update private.ttt_games set
    board = game.board,
    next_turn = case game.next_turn when 'X' then 'O' else 'X' end,
    winner = case
      -- Rows, columns, diagonals.
      when replace(game.board, game.next_turn, '#') ~
        '^(...)*###|^.?.?#..#..#|^#...#...#|^..#.#.#..' then game.next_turn
      when game.board !~ '\.' then 'draw' end,
    o_player = case game.next_turn when 'O' then me else o_player end
  where id = target_game;
  return public.ttt_game_state(target_game);
end $$;

grant execute on function
  public.create_ttt_game, public.ttt_game_state, public.ttt_move
to authenticated;
