<?php
// The page of records.shtml, from SQLite.
$isNew = !file_exists(getenv('RECORDS'));
$database = new PDO('sqlite:' . getenv('RECORDS'));
if ($isNew) {
  $database->exec('create table firms(id integer primary key, name, since, phone, turnover)');
  for ($i = 1; $i <= 120; ++$i)
    $database->exec("insert into firms values($i, 'Firm $i', '2001-02-03', '5550$i', " . $i * 100 . ')');
}
?>
<!DOCTYPE html>
<html>
<head><title>Firms</title></head>
<body>
<table>
<?php foreach ($database->query('select * from firms where id <= 20') as $row) { ?>
<tr><?php for ($i = 0; $i < 5; ++$i) echo '<td>', htmlspecialchars($row[$i]), '</td>'; ?></tr>
<?php } ?>
</table>
</body>
</html>
