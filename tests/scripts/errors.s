// What scripts can catch, at every depth, and what they find afterwards.

number depth = 0

void Dive(number levels)
{
	depth++
	if (levels == 0) throw("at the bottom")
	Dive(levels - 1)
}

number Attempt(number levels)
{
	number before = depth
	try
	{
		Dive(levels)
		print("never printed")
	}
	catch
	{
		print("caught after " + (depth - before) + " calls")
	}
	return levels
}

main()
{
	for (int i = 1; i <= 100; i *= 10) Attempt(i)

	// Not so what is wrong with the script itself: it ends the run.
	try { print(undefined) } catch print("never printed")
	print("never printed")
}
